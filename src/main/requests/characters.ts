import { characterRequests, seriesRequests } from '../../shared/channels/characters.ts';
import { noneBuilt } from '../app/requests.ts';

export const characterHandlers = () => noneBuilt(characterRequests, 'The character database');
export const seriesHandlers = () => noneBuilt(seriesRequests, 'Working with series');
