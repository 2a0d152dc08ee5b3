import type { ProviderId } from './types.ts';

/** The providers that make portraits, in the order of every list. */
export const IMAGE_PROVIDERS = ['openai', 'google', 'xai'] as const satisfies ProviderId[];

export type ImageProvider = (typeof IMAGE_PROVIDERS)[number];

/** The models to begin with, the best first. They are offered, too, when a provider does not say what a key can use. */
export const PREFERRED_IMAGE_MODELS: Record<ImageProvider, string[]> = {
  openai: ['gpt-image-2.5-flare', 'gpt-image-2', 'gpt-image-1.5', 'gpt-image-1'],
  google: [
    'gemini-nano-banana-2.1',
    'gemini-3.1-flash-image',
    'gemini-3.1-flash-image-preview',
    'gemini-2.5-flash-image',
  ],
  xai: ['grok-imagine-image-2.0', 'grok-imagine-image', 'grok-2-image-1212'],
};
