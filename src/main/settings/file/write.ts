import { positiveOr } from '../../../shared/book/values.ts';
import { offlineMode } from '../../../shared/offline.ts';
import type { CustomFont } from '../../../shared/pdf/types.ts';
import type { Settings } from '../../../shared/settings/types.ts';
import { escapeXml } from '../../xml.ts';
import { type KeyGuard, keyElements } from '../keys.ts';
import { DETECTOR_IDS, PROVIDER_IDS } from '../record.ts';
import { FACES, ROOT } from './format.ts';

const tag = (name: string, value: unknown) => `<${name}>${escapeXml(value)}</${name}>`;
const attributes = (values: Record<string, unknown>) =>
  Object.entries(values)
    .map(([name, value]) => ` ${name}="${escapeXml(value)}"`)
    .join('');
const leaf = (name: string, values: Record<string, unknown>) => `  <${name}${attributes(values)}/>`;

/** The text of a bookshelf's `settings.xml`. Keys are sealed for this account, anew at every write. */
export function serializeSettings(s: Settings, guard: KeyGuard): string {
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    "<!-- Settings for the tallowmark. Read at startup; edit with the app's Settings screen when possible. -->",
    '<!-- ApiKey values marked encrypted="true" are protected with Windows DPAPI for this Windows account. -->',
    `<${ROOT} version="2">`,
    '  <General>',
    `    ${tag('LibraryPath', s.libraryPath)}`,
    `    ${tag('AutosaveSeconds', positiveOr(s.autosaveSeconds, 5))}`,
    `    ${tag('SmartQuotes', s.smartQuotes)}`,
    `    ${tag('ParagraphStyle', s.paragraphStyle)}`,
    `    ${tag('EditorFontSize', positiveOr(s.editorFontSize, 19))}`,
    `    ${tag('EditorWidth', positiveOr(s.editorWidth, 720))}`,
    `    ${tag('EncryptApiKeys', s.encryptApiKeys)}`,
    `    ${tag('ApiTimeoutSeconds', positiveOr(s.apiTimeoutSeconds, 90))}`,
    `    ${tag('LastExportDir', s.lastExportDir)}`,
    `    ${tag('LastExportFormat', s.lastExportFormat)}`,
    '  </General>',
    leaf('Editor', {
      indentFirstParagraph: s.indentFirstParagraph,
      indentAfterBreak: s.indentAfterBreak,
      spellAsYouType: s.spellAsYouType !== false,
    }),
    leaf('Appearance', { scheme: s.colorScheme, ...pick(s.customColors, ['bg', 'panel', 'text', 'accent']) }),
    leaf('AIFeatures', {
      hideEditor: s.hideAiEditor,
      hideDetection: s.hideAiDetection,
      hideRephrase: s.hideRephrase,
      hideToolsBar: s.hideAiToolsBar,
      hideDetectionBar: s.hideAiDetectionBar,
    }),
    leaf('Privacy', { offlineMode: offlineMode(s.offlineMode), noticeSeen: s.privacyNotice }),
    '  <Rephrase>',
    `    ${tag('Provider', s.defaultProvider || s.rephraseProvider)}`,
    `    ${tag('Tone', s.rephraseTone)}`,
    '  </Rephrase>',
    `  <AIProviders${attributes({ default: s.defaultProvider })}>`,
    ...PROVIDER_IDS.map((id) => {
      const { apiKey = '', model } = s.providers[id] ?? {};
      return `    <Provider id="${id}">${keyElements(s, `provider.${id}`, apiKey, guard)}${tag('Model', model)}</Provider>`;
    }),
    '  </AIProviders>',
    `  <AIDetectors${attributes({ selected: s.aiDetector, scope: s.aiDetectScope })}>`,
    ...DETECTOR_IDS.map((id) => {
      const { apiKey = '', model, email, sandbox } = s.detectors[id] ?? {};
      const fields = tag('Model', model) + tag('Email', email) + tag('Sandbox', sandbox);
      return `    <Detector id="${id}">${keyElements(s, `detector.${id}`, apiKey, guard)}${fields}</Detector>`;
    }),
    '  </AIDetectors>',
    `  <AIEditor${attributes({ scope: s.editorScope })}>${tag('Checks', s.editorChecks.join(','))}</AIEditor>`,
    leaf('Export', {
      pdfReveal: s.pdfRevealAfterExport,
      sceneBreaks: s.exportSceneBreaks,
      docPage: s.exportDocPage,
      banner: s.exportBanner !== false,
    }),
    '  <CustomFonts>',
    ...s.customFonts.map(fontLine),
    '  </CustomFonts>',
    leaf('Updates', {
      frequency: s.updateFrequency || 'startup',
      server: s.updateServer || 'auto',
      fallback: s.updateFallback || 'ask',
      ...pick(s.updates, [
        'lastServer',
        'firstRun',
        'lastSuccess',
        'lastStaleNotice',
        'lastCheck',
        'lastResult',
        'lastRunVersion',
      ]),
    }),
    leaf('Cloud', {
      ...pick(s.cloud, ['enabled', 'email']),
      keyMode: s.cloud.keyMode || 'remember',
      ...pick(s.cloud, ['deviceName', 'libraryId', 'token']),
      key: s.cloud.dataKey,
    }),
    leaf('Window', pick(s.window, ['width', 'height', 'x', 'y', 'maximized'])),
    `</${ROOT}>`,
    '',
  ];
  return lines.join('\r\n');
}

const pick = <T extends object>(record: T, keys: (keyof T & string)[]): Record<string, unknown> =>
  Object.fromEntries(keys.map((key) => [key, record[key]]));

function fontLine({ id, label, files }: CustomFont): string {
  const faces = FACES.flatMap((style) => {
    const face = files[style];
    return face ? [`<Face${attributes({ style, file: face.file, postscript: face.postscript })}/>`] : [];
  });
  return `    <Font${attributes({ id, label })}>${faces.join('')}</Font>`;
}
