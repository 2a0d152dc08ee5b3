import { updateRequests } from '../../shared/channels/app.ts';
import { noneBuilt } from '../app/requests.ts';

export const updateHandlers = () => noneBuilt(updateRequests, 'Updating');
