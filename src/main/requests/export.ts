import { exportRequests } from '../../shared/channels/making.ts';
import { noneBuilt } from '../app/requests.ts';

export const exportHandlers = () => noneBuilt(exportRequests, 'Exporting');
