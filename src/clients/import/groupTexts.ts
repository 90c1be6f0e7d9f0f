import { nameOfWeekday } from '@/i18n/dates';
import { frequencyLabel, getLanguage, t } from '@/i18n/messages';
import { effectivePattern, type ImportChoice, settableBy } from './decisions';
import { DB_FREQUENCIES, daysInWholeWeeks } from '../../../supabase/functions/_shared/frequencies';
import type { GroupKind, ImportGroup } from '../../../supabase/functions/import-clients/wire';

/** `days` from one visit to the next. The import service uses the same numbers, such as 91 for "quarterly". */
export const FREQUENCIES = DB_FREQUENCIES.filter((name) => name !== 'Daily').map((name) => ({
  name,
  days: daysInWholeWeeks(name),
}));

export function frequencyName(days: number): string {
  const known = FREQUENCIES.find((frequency) => frequency.days === days);
  return known ? frequencyLabel(known.name) : `${days} d`;
}

export const weekdayName = (day: number): string => nameOfWeekday(day, 'short', getLanguage());

const KIND_KEYS = {
  new: 'clients.importKindNew',
  update: 'clients.importKindUpdate',
  maybe: 'clients.importKindMaybe',
} as const;

export const kindName = (kind: GroupKind): string => t(KIND_KEYS[kind]);

type Maybe = string | false | null | undefined;

export const filledTexts = (texts: Maybe[]): string[] => texts.filter((text): text is string => !!text);

const dotted = (texts: Maybe[]) => filledTexts(texts).join(' · ');

export const addressOf = (group: ImportGroup): string => group.formatted_address || group.address_text || '';

export const contactsOf = ({ phones, email }: ImportGroup): string => dotted([phones.join(', '), email]);

export const sourcesLine = ({ sources }: ImportGroup): string =>
  sources.length ? t('clients.importFromSources', { sources: dotted(sources) }) : '';

export function matchLine({ kind, existing }: ImportGroup): string {
  if (!existing) return '';
  const key = kind === 'maybe' ? 'clients.importMaybeExisting' : 'clients.importMatchesExisting';
  return dotted([t(key, { name: existing.name ?? '' }), existing.address_text]);
}

/** What an update adds to the existing client. */
export function changeLines(group: ImportGroup, choice?: ImportChoice): string[] {
  if (!group.changes) return [];
  const { phone, add_phones, email, address_text, note_line } = group.changes;
  const { weekday, frequency_days } = effectivePattern(group, choice);
  const sets = settableBy('update', group);
  return filledTexts([
    ...[phone, ...(add_phones ?? [])].map(
      (added) => added && t('clients.importChangeAddsPhone', { phone: added }),
    ),
    email && t('clients.importChangeAddsEmail', { email }),
    address_text && t('clients.importChangeAddsAddress', { address: address_text }),
    sets.day && weekday !== null && t('clients.importChangeSetsDay', { day: weekdayName(weekday) }),
    sets.frequency &&
      frequency_days !== null &&
      t('clients.importChangeSetsFrequency', { frequency: frequencyName(frequency_days) }),
    note_line && t('clients.importChangeAddsNote', { note: note_line }),
  ]);
}

/** The clients that a split adds. */
export const memberLines = ({ members = [] }: ImportGroup, choice?: ImportChoice): string[] =>
  members.map((member) => {
    const { weekday, frequency_days } = effectivePattern(member, choice);
    return dotted([
      member.name,
      member.address,
      weekday !== null && weekdayName(weekday),
      frequency_days !== null && frequencyName(frequency_days),
    ]);
  });
