import { importRequests } from '../../shared/channels/making.ts';
import { noneBuilt } from '../app/requests.ts';

export const importHandlers = () => noneBuilt(importRequests, 'Importing manuscripts');
