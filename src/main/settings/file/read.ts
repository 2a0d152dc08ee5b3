import type { DetectorId, ProviderId } from '../../../shared/ai/types.ts';
import { docPage } from '../../../shared/book/docPages.ts';
import { textOf } from '../../../shared/book/values.ts';
import type { CloudSettings } from '../../../shared/cloud/types.ts';
import { FORMATS } from '../../../shared/export/types.ts';
import type { CustomFont } from '../../../shared/pdf/types.ts';
import type { Settings } from '../../../shared/settings/types.ts';
import { parseXml, type XmlElement } from '../../xml.ts';
import { choice, choicesFrom } from '../computerChoices.ts';
import { type KeyGuard, readKeys } from '../keys.ts';
import { DETECTOR_IDS, defaultDetectors, defaultSettings, EDITOR_CHECK_IDS, PROVIDER_IDS } from '../record.ts';
import { FACES, ROOT } from './format.ts';

// The file can be edited by hand, so that no value of it is trusted.

const EMPTY: XmlElement = { name: '', attributes: {}, text: '', children: [] };

const childrenOf = (parent: XmlElement | undefined, name: string) =>
  parent?.children.filter((child) => child.name === name) ?? [];

/** The one element of a name. Of two that contradict each other neither is believed. */
function child(parent: XmlElement | undefined, name: string): XmlElement | undefined {
  const found = childrenOf(parent, name);
  return found.length > 1 ? EMPTY : found[0];
}

const textIn = (parent: XmlElement | undefined, name: string, fallback = '') => child(parent, name)?.text || fallback;

function numberIn(parent: XmlElement | undefined, name: string, least: number, most: number, fallback: number): number {
  const value = Number(textIn(parent, name) || fallback);
  return Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : fallback;
}

const flagIn = (parent: XmlElement | undefined, name: string, fallback: boolean) =>
  textIn(parent, name, String(fallback)) === 'true';

/** The settings that a file describes. Fails for a file that is cut short or damaged: it must end as ours do. */
export function parseSettings(source: string, guard: KeyGuard): Settings {
  if (!source.trimEnd().endsWith(`</${ROOT}>`)) throw new Error('The settings file is incomplete');
  const root = parseXml(source.replace(/^\ufeff/, ''));
  const settings = defaultSettings();
  readGeneral(settings, root);
  readAppearance(settings, root);
  readServices(settings, root, guard);
  readExports(settings, root);
  readComputer(settings, root);
  const cloud = child(root, 'Cloud')?.attributes;
  if (cloud) settings.cloud = cloudFrom({ ...cloud, enabled: cloud.enabled === 'true', dataKey: cloud.key });
  return settings;
}

function readGeneral(s: Settings, root: XmlElement): void {
  const general = child(root, 'General');
  s.libraryPath = textIn(general, 'LibraryPath', s.libraryPath);
  s.autosaveSeconds = numberIn(general, 'AutosaveSeconds', 1, 600, s.autosaveSeconds);
  s.smartQuotes = flagIn(general, 'SmartQuotes', s.smartQuotes);
  s.paragraphStyle = choice(textIn(general, 'ParagraphStyle'), ['indented', 'spaced'], s.paragraphStyle);
  s.editorFontSize = numberIn(general, 'EditorFontSize', 12, 32, s.editorFontSize);
  s.editorWidth = numberIn(general, 'EditorWidth', 480, 1400, s.editorWidth);
  s.encryptApiKeys = flagIn(general, 'EncryptApiKeys', s.encryptApiKeys);
  s.apiTimeoutSeconds = numberIn(general, 'ApiTimeoutSeconds', 10, 600, s.apiTimeoutSeconds);
  s.lastExportDir = textIn(general, 'LastExportDir');
  s.lastExportFormat = choice(textIn(general, 'LastExportFormat'), FORMATS, s.lastExportFormat);
  const editor = child(root, 'Editor');
  if (!editor) return;
  s.indentFirstParagraph = editor.attributes.indentFirstParagraph === 'true';
  s.indentAfterBreak = editor.attributes.indentAfterBreak === 'true';
  s.spellAsYouType = editor.attributes.spellAsYouType !== 'false';
}

function readAppearance(s: Settings, root: XmlElement): void {
  const look = child(root, 'Appearance')?.attributes;
  if (look) {
    if (/^[a-z]+$/.test(look.scheme ?? '')) s.colorScheme = look.scheme!;
    for (const part of ['bg', 'panel', 'text', 'accent'] as const)
      if (/^#[0-9a-f]{6}$/i.test(look[part] ?? '')) s.customColors[part] = look[part]!;
  }
  const hidden = child(root, 'AIFeatures')?.attributes;
  if (!hidden) return;
  s.hideAiEditor = hidden.hideEditor === 'true';
  s.hideAiDetection = hidden.hideDetection === 'true';
  s.hideRephrase = hidden.hideRephrase === 'true';
  s.hideAiToolsBar = hidden.hideToolsBar === 'true';
  s.hideAiDetectionBar = hidden.hideDetectionBar === 'true';
}

/** AI providers, detectors and the AI Editor, with their keys. */
function readServices(s: Settings, root: XmlElement, guard: KeyGuard): void {
  const rephrase = child(root, 'Rephrase');
  const providers = child(root, 'AIProviders');
  const chosen = choice(textIn(rephrase, 'Provider'), PROVIDER_IDS, s.rephraseProvider);
  s.defaultProvider = choice(providers?.attributes.default, PROVIDER_IDS, chosen);
  s.rephraseProvider = s.defaultProvider;
  s.rephraseTone = textIn(rephrase, 'Tone', s.rephraseTone);

  const keyOf = (element: XmlElement, name: string) => {
    const { apiKey, locked } = readKeys(childrenOf(element, 'ApiKey'), name, guard, s.encryptApiKeys);
    if (locked.length) s.lockedKeys[name] = locked;
    return apiKey;
  };
  for (const element of childrenOf(providers, 'Provider')) {
    const id = element.attributes.id as ProviderId;
    if (!PROVIDER_IDS.includes(id)) continue;
    s.providers[id] = { apiKey: keyOf(element, `provider.${id}`), model: textIn(element, 'Model') };
  }
  const pangram = child(root, 'Pangram'); // files of the first format knew one detector only
  if (pangram)
    s.detectors.pangram = {
      apiKey: keyOf(pangram, 'detector.pangram'),
      model: textIn(pangram, 'Model', s.detectors.pangram.model),
    };
  const detectors = child(root, 'AIDetectors');
  for (const element of childrenOf(detectors, 'Detector')) {
    const id = element.attributes.id as DetectorId;
    if (!DETECTOR_IDS.includes(id)) continue;
    s.detectors[id] = {
      apiKey: keyOf(element, `detector.${id}`),
      model: textIn(element, 'Model', defaultDetectors()[id].model),
      email: textIn(element, 'Email'),
      sandbox: flagIn(element, 'Sandbox', false),
    };
  }
  s.aiDetector = choice(detectors?.attributes.selected, DETECTOR_IDS, s.aiDetector);
  s.aiDetectScope = choice(detectors?.attributes.scope, ['selection', 'chapter'], s.aiDetectScope);

  const editor = child(root, 'AIEditor');
  const checks = textIn(editor, 'Checks')
    .split(',')
    .map((check) => check.trim());
  const known = checks.flatMap((check) => EDITOR_CHECK_IDS.find((id) => id === check) ?? []);
  if (known.length) s.editorChecks = known;
  s.editorScope = choice(editor?.attributes.scope, ['selection', 'chapter'], s.editorScope);
}

function readExports(s: Settings, root: XmlElement): void {
  const exports = child(root, 'Export')?.attributes;
  s.pdfRevealAfterExport = choice(exports?.pdfReveal, ['ask', 'always', 'never'], s.pdfRevealAfterExport);
  s.exportSceneBreaks = choice(exports?.sceneBreaks, ['standard', 'escaped'], s.exportSceneBreaks);
  s.exportDocPage = docPage(exports?.docPage).id;
  s.exportBanner = exports?.banner !== 'false';
  for (const { attributes: font, children } of childrenOf(child(root, 'CustomFonts'), 'Font')) {
    const files: CustomFont['files'] = {};
    for (const { name, attributes: face } of children) {
      const style = FACES.find((key) => key === face.style);
      if (name === 'Face' && style) files[style] = { file: face.file ?? '', postscript: face.postscript ?? '' };
    }
    if (font.id && files.R) s.customFonts.push({ id: font.id, label: font.label || font.id, files });
  }
}

/** This computer's own choices: only files of older versions carry real ones. */
function readComputer(s: Settings, root: XmlElement): void {
  const privacy = childrenOf(root, 'Privacy').map((element) => element.attributes);
  const fromFirst = (name: string) => privacy.find((each) => each[name] !== undefined)?.[name];
  const updates = child(root, 'Updates')?.attributes;
  const found = {
    offlineMode: fromFirst('offlineMode'),
    privacyNotice: fromFirst('noticeSeen'),
    updates,
    updateFrequency: updates?.frequency,
    updateServer: updates?.server,
    updateFallback: updates?.fallback,
    window: child(root, 'Window')?.attributes,
  };
  Object.assign(s, choicesFrom(found));
}

/** The settings of cloud sync out of a file. */
export function cloudFrom(stored: Partial<Record<keyof CloudSettings, unknown>>): CloudSettings {
  const sealed = (value: unknown) => (/^[A-Za-z0-9+/=]*$/.test(textOf(value)) ? textOf(value) : '');
  return {
    enabled: stored.enabled === true,
    email: textOf(stored.email).slice(0, 200),
    keyMode: stored.keyMode === 'ask' ? 'ask' : 'remember',
    deviceName: textOf(stored.deviceName).slice(0, 60),
    token: sealed(stored.token),
    dataKey: sealed(stored.dataKey),
    libraryId: textOf(stored.libraryId)
      .replace(/[^0-9a-f-]/gi, '')
      .slice(0, 40),
  };
}
