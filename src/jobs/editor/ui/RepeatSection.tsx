import { useState } from 'react';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Section } from '@/app/ui/Section';
import type { Tone } from '@/app/ui/tones';
import { SeriesEndFields } from '../../fields/SeriesEndFields';
import { frequencyLabel, t } from '@/i18n/messages';
import { type Frequency, MORE_FREQUENCIES, PRIMARY_FREQUENCIES } from '../../frequencies';
import type { JobEditor } from '../useJobEditor';

export function RepeatSection({ editor }: { editor: JobEditor }) {
  const { edit, change } = editor;
  const [isMore, setMore] = useState(false);
  const more = MORE_FREQUENCIES.filter((name) => isMore || name === edit.frequency);
  const chip = (tone?: Tone) => (frequency: Frequency) => {
    const isChosen = frequency === edit.frequency;
    return (
      <Chip
        key={frequency}
        tone={tone}
        label={frequencyLabel(frequency)}
        selected={isChosen}
        onPress={() => change({ frequency: isChosen ? null : frequency })}
      />
    );
  };
  return (
    <Section title={t('jobCard.frequencySectionLabel')}>
      <ChipRow label={t('jobCard.frequencySectionLabel')}>
        {PRIMARY_FREQUENCIES.map(chip())}
        <Chip label={t(isMore ? 'jobCard.freqLess' : 'jobCard.freqMore')} onPress={() => setMore(!isMore)} />
      </ChipRow>
      {more.length > 0 ? <ChipRow>{more.map(chip('warning'))}</ChipRow> : null}
      {edit.frequency ? <SeriesEndFields entries={edit} onChange={change} untilText={untilText} /> : null}
    </Section>
  );
}

const untilText = (day: string): string => t('jobCard.until', { date: inWords(day) });

/** In the phone's date format. */
const inWords = (day: string): string =>
  new Intl.DateTimeFormat(undefined, {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    timeZone: 'UTC',
  }).format(new Date(day));
