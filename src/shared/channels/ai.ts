import type {
  AiResult,
  Detection,
  DetectorId,
  EditorRequest,
  EditorReview,
  KeyTest,
  ModelList,
  PickedReport,
  Rephrased,
  RephraseRequest,
} from '../ai/types.ts';
import type { DetectorSettings } from '../settings/types.ts';
import { request } from './define.ts';

/** AI through the writer's own keys. */
export const aiRequests = {
  /** Looks at the provider first, then asks itself whether AI is allowed. */
  'ai:listModels': request<(provider: string, apiKey?: string | null) => AiResult<ModelList>>(),
  'ai:rephrase': request<(passage: RephraseRequest) => AiResult<Rephrased>>({ needs: 'ai' }),
  'ai:editor': request<(chapter: EditorRequest) => AiResult<EditorReview>>({ needs: 'ai' }),
  'detector:test': request<(detector: string, settings?: DetectorSettings | null) => AiResult<KeyTest>>({
    needs: 'ai',
  }),
  'detector:check': request<(text: { detector: string; text: string }) => AiResult<Detection>>({ needs: 'ai' }),
  'detector:configured': request<() => DetectorId[]>(),
  'pangram:pickReport': request<() => PickedReport | null>(),
};
