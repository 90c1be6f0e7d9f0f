import type { ThemePalette } from '@/app/ui/theme';
import { isOneOf, type PaymentStatus } from '@/core/states';
import { clockTime } from '@/i18n/dates';
import { firstNameOf } from '@/i18n/names';
import type { CardStatus } from '../cards/cardStatus';
import type { WeekRow } from './weekSchedule';

interface CardTexts {
  clientName?: string | null;
  address?: string | null;
  serviceType?: string | null;
  time?: string | null;
  fallbackName: string;
}

export const FULL_CARD_FROM = 120;

/** The texts of a job that fit into a column of this width. */
export function weekCardContent(texts: CardTexts, columnWidth: number): { name: string; lines: string[] } {
  const { clientName, address, serviceType, time, fallbackName } = texts;
  const name = clientName?.trim() || fallbackName;
  if (columnWidth >= FULL_CARD_FROM) {
    return { name, lines: filled(shortenAddress(address), filled(serviceType, time).join(' · ')) };
  }
  return { name: firstNameOf(name) || name, lines: filled(time, columnWidth >= 96 ? serviceType : null) };
}

const filled = (...texts: (string | null | undefined)[]): string[] => texts.flatMap((text) => text || []);

const COMPASS_WORD = /^(n|s|e|w|ne|nw|se|sw|north|south|east|west)\.?$/i;
const LONGEST_ADDRESS = 16;

/** "42 Elm" of "42 Elm Street, Riverton" */
export function shortenAddress(address?: string | null): string {
  const words = (address ?? '').split(',')[0]!.trim().split(/\s+/);
  const short = words.slice(0, COMPASS_WORD.test(words[1] ?? '') ? 3 : 2).join(' ');
  return short.length > LONGEST_ADDRESS ? `${short.slice(0, LONGEST_ADDRESS - 1).trimEnd()}…` : short;
}

/** The locked time, else the estimate: "~8:05 am". Empty when there is none. */
export function weekCardTime(job: Pick<WeekRow, 'fixed_start_time' | 'calculated_window'>): string {
  if (job.fixed_start_time) return clockTime(job.fixed_start_time);
  const [, start] = /^~ (\d{2}:\d{2})/.exec(job.calculated_window ?? '') ?? [];
  return start ? `~${clockTime(start)}` : '';
}

type Tone = [background: keyof ThemePalette, foreground: keyof ThemePalette];

export function weekCardTone(state: CardStatus['state'], payment: PaymentStatus): Tone {
  if (isOneOf(['failed', 'owed', 'voided'], state) || payment === 'disputed')
    return ['dangerBg', 'dangerText'];
  if (isOneOf(['skipped', 'to_invoice', 'pending'], state) || payment === 'refund_pending') {
    return ['warningBg', 'warningText'];
  }
  if (isOneOf(['paid', 'prepaid', 'no_invoice', 'on_site'], state)) return ['successBg', 'textPrimary'];
  return ['infoBg', 'primaryDark'];
}
