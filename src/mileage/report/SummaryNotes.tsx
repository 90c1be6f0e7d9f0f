import { type PluralKey, t, tPlural } from '@/i18n/messages';
import { attributionsFor, type MileageSummary } from '@/utils/mileage/summary';
import { usesKm } from '@/utils/mileage/units';
import { ReportNote } from './ReportNote';

interface Note {
  words: PluralKey;
  inKm?: PluralKey;
  isWarning: boolean;
  /** A tap on the note opens this day, as the user can't find its trips in the list of trips to check. */
  firstDay?: 'firstUnbuiltDay' | 'firstStaleDay';
}

const NOTES = {
  unbuiltDays: { words: 'mileage.unbuiltDays', isWarning: true, firstDay: 'firstUnbuiltDay' },
  heldBusiness: { words: 'mileage.heldNote', isWarning: true },
  pendingBusiness: { words: 'mileage.pendingNote', isWarning: false },
  needMiles: { words: 'mileage.needMilesNote', inKm: 'mileage.needKmNote', isWarning: true },
  stale: { words: 'mileage.staleNote', isWarning: true, firstDay: 'firstStaleDay' },
  noRate: { words: 'mileage.noRateNote', inKm: 'mileage.noRateNoteAu', isWarning: true },
} satisfies Partial<Record<keyof MileageSummary, Note>>;

interface Props {
  summary: MileageSummary;
  country: string;
  /** What to mention, in this order */
  notes: readonly (keyof typeof NOTES)[];
  /** Opens that day of the log, which then builds its missing trips. */
  onOpenDay: (day: string) => void;
}

/** What a period's deduction leaves out so far, and who provided its road distances */
export function SummaryNotes({ summary, country, notes, onOpenDay }: Props) {
  const sources = attributionsFor(summary.lookupSources).join('; ');
  return (
    <>
      {notes.map((name) => {
        const { words, inKm = words, isWarning, firstDay }: Note = NOTES[name];
        const day = firstDay && summary[firstDay];
        const count = summary[name];
        return count > 0 ? (
          <ReportNote
            key={name}
            text={tPlural(usesKm(country) ? inKm : words, count)}
            isWarning={isWarning}
            onPress={day ? () => onOpenDay(day) : undefined}
          />
        ) : null;
      })}
      {sources ? <ReportNote text={t('mileage.distancesAttribution', { sources })} /> : null}
    </>
  );
}
