import { getAppState } from '@/platform/appState';
import { storage } from '@/platform/storage';
import { RECORDER_DIAG_KEY, withRecorderLock } from '../recorderKeys';

/** What became of an attempt to record, for finding out why a phone records nothing. */
export interface RecorderDiag {
  at: string;
  via: 'arm' | 'fence' | 'resume' | 'locations';
  outcome: 'started' | 'start_failed' | 'gate' | 'fix_received';
  detail?: string;
  /** Milliseconds since the event that led to the attempt */
  lagMs?: number;
  /** Such as "active" or "background" */
  appState: string;
}

const MOST_DIAGS = 20;

const parseList = (text: string | null): RecorderDiag[] => {
  const list: unknown = JSON.parse(text ?? '[]');
  return Array.isArray(list) ? list : [];
};

/** `eventAtMs`: when the event happened that led to the attempt. Never throws. Call it in the recorder's lock. */
export async function noteRecorderDiag(
  note: Pick<RecorderDiag, 'via' | 'outcome' | 'detail'>,
  eventAtMs?: number,
): Promise<void> {
  const now = Date.now();
  const lag = eventAtMs === undefined ? {} : { lagMs: Math.max(now - eventAtMs, 0) };
  const diag = { at: new Date(now).toISOString(), ...note, ...lag, appState: getAppState() };
  try {
    const diags = [...parseList(await storage.get(RECORDER_DIAG_KEY)), diag];
    await storage.set(RECORDER_DIAG_KEY, JSON.stringify(diags.slice(-MOST_DIAGS)));
  } catch {
    // Recording goes on without the note.
  }
}

/** Returns the notes and removes them from the phone. Don't call it in the recorder's lock. */
export const takeRecorderDiags = (): Promise<RecorderDiag[]> =>
  withRecorderLock(async () => {
    const text = await storage.get(RECORDER_DIAG_KEY);
    if (text) await storage.remove(RECORDER_DIAG_KEY);
    return parseList(text);
  }).catch(() => []);

const MOST_DETAIL = 200;

/** Without numbers that have three or more decimals: they may be coordinates. */
export const errorDetail = (error: unknown): string =>
  (error instanceof Error ? `${error.name}: ${error.message}` : String(error))
    .replaceAll(/-?\d+\.\d{3,}/g, '#')
    .slice(0, MOST_DETAIL);
