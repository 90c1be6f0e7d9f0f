import { Notice } from '@/app/ui/Notice';
import { type PluralKey, t, tPlural } from '@/i18n/messages';
import type { LeftJob } from '../types';

const SHOWN = 8;

interface Props {
  jobs: readonly LeftJob[];
  titleKey?: PluralKey;
}

/** The jobs that stay as they are, as far as we know, and why. */
export function LeftBehind({ jobs, titleKey = 'phaseM1.leftBehind' }: Props) {
  if (!jobs.length) return null;
  const lines = jobs.slice(0, SHOWN).map(({ name, reason }) => `${name}: ${reason}`);
  if (jobs.length > SHOWN) lines.push(t('phaseB2.andMore', { count: jobs.length - SHOWN }));
  return <Notice tone="warning" title={tPlural(titleKey, jobs.length)} text={lines.join('\n')} />;
}
