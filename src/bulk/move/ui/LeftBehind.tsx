import { t, tPlural } from '@/i18n/messages';
import type { LeftJob } from '../types';
import { Notice } from './Notice';

const SHOWN = 8;

/** The jobs that stay where they are, and why. */
export function LeftBehind({ jobs }: { jobs: readonly LeftJob[] }) {
  if (!jobs.length) return null;
  const lines = jobs.slice(0, SHOWN).map(({ name, reason }) => `${name}: ${reason}`);
  if (jobs.length > SHOWN) lines.push(t('phaseB2.andMore', { count: jobs.length - SHOWN }));
  return <Notice tone="warning" title={tPlural('phaseM1.leftBehind', jobs.length)} text={lines.join('\n')} />;
}
