import { storage } from '@/platform/storage';

// Stores which quick text was last opened for a single client, whoever that was. The next text starts with the same
// quick text.

const REMEMBERED_TEXT_TEMPLATES = ['blank', 'onWay', 'late', 'rain', 'own'] as const;
export type QuickTextTemplate = (typeof REMEMBERED_TEXT_TEMPLATES)[number];

const LAST_TEXT_TEMPLATE_KEY = 'tavrel.composer.lastTextTemplate.v1';

const isRememberedTextTemplate = (value: unknown): value is QuickTextTemplate =>
  REMEMBERED_TEXT_TEMPLATES.some((name) => name === value);

// Storage failures are ignored: at worst the next text starts with another quick text.

export async function readLastTextTemplate(): Promise<QuickTextTemplate | null> {
  const stored = await storage.get(LAST_TEXT_TEMPLATE_KEY).catch(() => null);
  return isRememberedTextTemplate(stored) ? stored : null;
}

export async function rememberTextTemplate(name: string): Promise<void> {
  if (isRememberedTextTemplate(name)) await storage.set(LAST_TEXT_TEMPLATE_KEY, name).catch(() => {});
}

export function resolveQuickTextTemplate(remembered: unknown, hasOnWayText: boolean): QuickTextTemplate {
  if (!isRememberedTextTemplate(remembered)) return hasOnWayText ? 'onWay' : 'own';
  return remembered === 'onWay' && !hasOnWayText ? 'blank' : remembered;
}

/** The composer opens on "What" if the text must still be written, otherwise on "Send". */
export const quickTextStep = (name: QuickTextTemplate): 1 | 2 => (name === 'own' ? 1 : 2);

export const textBodyFor = (name: string, body: string): string => (name === 'blank' ? '' : body.trim());

export const textSendEnabled = (name: string, body: string, recipientCount: number): boolean =>
  recipientCount > 0 && (name === 'blank' || !!body.trim());
