import { exportRequests } from '../../shared/channels/making.ts';
import { type Handlers, noneBuilt } from '../app/requests.ts';
import { fontAvailability, fontData } from '../pdf/fonts.ts';

/** Exports, the print PDF with its fonts, and the index. */
export const exportHandlers = (): Handlers<keyof typeof exportRequests> => ({
  ...noneBuilt(exportRequests, 'Exporting'),
  'pdf:fonts': fontAvailability,
  'fonts:list': fontAvailability,
  'fonts:data': fontData,
});
