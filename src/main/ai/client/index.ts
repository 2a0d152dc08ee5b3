/** The way to the AI services: all that is sent to them with the writer's key goes by here. */
export { AiError, classifyHttp, errorResult, nameOf } from './aiError.ts';
export type { Answer, PdfPartResult, PdfQuestion, Question } from './asking.ts';
export { complete, convertPdfPart } from './complete.ts';
export { fetchJson, type Json, keyHeaders } from './fetchJson.ts';
export { hostOf } from './hosts.ts';
export { fetchFile } from './http.ts';
export { googleModels, listModels } from './models.ts';
