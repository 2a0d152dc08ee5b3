/** One section of a text that binds or informs, plain words without markup. */
export interface PrivacySection {
  id: string;
  heading: string;
  /** Paragraphs, and lists between them. */
  body: (string | { list: string[] })[];
}
