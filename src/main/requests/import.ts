import { importRequests } from '../../shared/channels/import.ts';
import { noneBuilt } from '../app/requests.ts';

export const importHandlers = () => noneBuilt(importRequests, 'Importing manuscripts');
