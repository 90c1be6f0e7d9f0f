import { type PluralKey, t, tPlural } from '@/i18n/messages';
import { attributionsFor, type MileageSummary } from '@/utils/mileage/summary';
import { usesKm } from '@/utils/mileage/units';
import { ReportNote } from './ReportNote';

const NOTES = {
  unbuiltDays: { words: 'mileage.unbuiltDays', isWarning: true },
  heldBusiness: { words: 'mileage.heldNote', isWarning: true },
  pendingBusiness: { words: 'mileage.pendingNote', isWarning: false },
  needMiles: { words: 'mileage.needMilesNote', inKm: 'mileage.needKmNote', isWarning: true },
  stale: { words: 'mileage.staleNote', isWarning: true },
  noRate: { words: 'mileage.noRateNote', inKm: 'mileage.noRateNoteAu', isWarning: true },
} satisfies Partial<Record<keyof MileageSummary, { words: PluralKey; inKm?: PluralKey; isWarning: boolean }>>;

interface Props {
  summary: MileageSummary;
  country: string;
  /** What to mention, in this order */
  notes: readonly (keyof typeof NOTES)[];
  /** Shows that day's trips, for which the app then builds those that are missing. */
  onOpenDay: (day: string) => void;
}

/** What is not in a period's deduction yet, and whose road distances are */
export function SummaryNotes({ summary, country, notes, onOpenDay }: Props) {
  const { firstUnbuiltDay } = summary;
  const openFirstDay = firstUnbuiltDay ? () => onOpenDay(firstUnbuiltDay) : undefined;
  const sources = attributionsFor(summary.lookupSources).join('; ');
  return (
    <>
      {notes.map((name) => {
        const { words, isWarning, ...others } = NOTES[name];
        const key = usesKm(country) && 'inKm' in others ? others.inKm : words;
        const count = summary[name];
        return count > 0 ? (
          <ReportNote
            key={name}
            text={tPlural(key, count)}
            isWarning={isWarning}
            onPress={name === 'unbuiltDays' ? openFirstDay : undefined}
          />
        ) : null;
      })}
      {sources ? <ReportNote text={t('mileage.distancesAttribution', { sources })} /> : null}
    </>
  );
}
