import type { EditorCheckId } from '../../../shared/ai/types.ts';

export interface EditorCheck {
  id: EditorCheckId;
  label: string;
  /** The instruction that is sent to the AI. */
  desc: string;
}

/** What the AI Editor can look for. */
export const EDITOR_CHECKS: EditorCheck[] = [
  {
    id: 'general',
    label: 'Expert editor review',
    desc: 'Overall editorial assessment: pacing, clarity, tension, character voice, dialogue, point-of-view consistency, show-versus-tell and continuity within the chapter. Write the assessment in "review" (Markdown, short paragraphs or bullets: strengths first, then the most important improvements) and report specific line-level problems as issues with category "general".',
  },
  {
    id: 'spelling',
    label: 'Spelling',
    desc: 'Misspellings and typos. Respect deliberate dialect, invented names and world-building terms that are used consistently.',
  },
  {
    id: 'punctuation',
    label: 'Punctuation',
    desc: 'Punctuation errors: dialogue punctuation, comma splices, missing or extra commas, apostrophes, quotation marks, em/en dashes and ellipses.',
  },
  {
    id: 'grammar',
    label: 'Grammar',
    desc: 'Grammatical errors: subject-verb agreement, tense slips, pronoun reference, dangling or misplaced modifiers, unintended sentence fragments.',
  },
  {
    id: 'word_use',
    label: 'Word use',
    desc: 'Wrong or imprecise words: homophones (their/there, affect/effect), malapropisms, wrong idioms, and unintended repetition of a distinctive word close together.',
  },
  {
    id: 'not_x_but_y',
    label: '“Not X but Y”',
    desc: 'AI-style contrast constructions used as a rhetorical crutch: "not X, but Y", "it wasn\'t X; it was Y", "not just X — Y", "less X than Y".',
  },
  {
    id: 'tricolon',
    label: 'Tricolons',
    desc: 'Reflexive groups of three — three adjectives, three parallel phrases or clauses, rule-of-three lists — that read as formulaic.',
  },
  {
    id: 'ai_modifiers',
    label: 'AI modifiers',
    desc: 'Filler adjectives and adverbs typical of AI prose (e.g. palpable, intricate, profound, subtle, quiet, deeply, softly, gently, slightly, almost, somehow).',
  },
  {
    id: 'stock_phrases',
    label: 'AI stock phrases',
    desc: 'AI stock phrases and clichés (e.g. "a testament to", "the weight of", "couldn\'t help but", "sent a shiver down", "the air was thick with", "a dance of", "a tapestry of", "in that moment", "a breath she didn\'t know she was holding").',
  },
  {
    id: 'hedging',
    label: 'AI hedging',
    desc: 'Hedging and softening that weakens the prose: "seemed to", "almost as if", "something like", "a hint of", "a flicker of", "perhaps", "in a way".',
  },
  {
    id: 'modifier_verbs',
    label: 'AI modifier verbs',
    desc: 'AI-favored verbs: delve, navigate, underscore, resonate, unfurl, echo, linger, ripple, hum, thrum, shimmer, whisper (for non-speech), settle (for emotions).',
  },
  {
    id: 'stacked_metaphors',
    label: 'Stacked metaphors',
    desc: 'Stacked or mixed metaphors and similes piled into one sentence or passage.',
  },
  {
    id: 'characters',
    label: 'Character consistency',
    desc: "Places where the chapter contradicts the character entries or the rulings given below: appearance, age, history, relationships, abilities, names and titles, what a person knows by now, and how they speak. Report only clear contradictions, never something an entry simply does not mention. The rulings are the writer's decisions and win over the entries.",
  },
];
