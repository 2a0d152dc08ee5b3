import type { DetectorWindow } from '../../../shared/ai/types.ts';
import type { Range } from '../../editor/marks/anchors.ts';
import type { Judgement } from '../../editor/marks/detections.ts';
import type { DocTextMap } from '../../editor/text/textMap.ts';

interface CheckedText {
  /** The text that the detector was given. */
  checked: string;
  /** The writer has gone on since: each passage is looked for again by its words. */
  changed: boolean;
  /** The detector's name. */
  name: string;
}

/** Where the passages that a detector judged stand in the chapter. Those that are gone from it are left out. */
export function windowsToRanges(
  windows: readonly DetectorWindow[],
  map: DocTextMap,
  { checked, changed, name }: CheckedText,
): (Range & Judgement)[] {
  let cursor = 0;
  return windows.flatMap((window) => {
    if (!/ai|human/i.test(window.label || 'ai')) return [];
    const passage = checked.slice(window.start, window.end);
    const words = passage.trim();
    if (!words) return [];
    let start = window.start;
    if (changed) {
      start = map.text.indexOf(passage, cursor);
      if (start < 0) return [];
      cursor = start + passage.length;
    }
    start += passage.length - passage.trimStart().length;
    const range = { from: map.toPos(start), to: map.toPos(start + words.length, -1) };
    if (range.to <= range.from) return [];
    const { label, score, confidence, humanized } = window;
    return [
      {
        ...range,
        label,
        detector: name,
        ...(score !== null && { score }),
        ...(confidence && { confidence }),
        ...(humanized && { humanized }),
      },
    ];
  });
}
