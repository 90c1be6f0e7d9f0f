import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { confirmDialog } from '@/core/dialogs';
import { messageOf } from '@/core/net';
import { mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { type BasReport, loadBasReport, markBasLodged, unlodgeBas } from './basData';
import { shareBasWorkpapers } from './workpapers';

type Action = 'lodge' | 'unlodge' | 'export';

interface Loaded {
  report?: BasReport;
  /** An error message, or empty. */
  failure: string;
}

/** The report of one period, and what can be done with it. It stays on screen while it loads again. */
export function useBas(businessId: string, start: string, end: string, revision: number) {
  const [retries, setRetries] = useState(0);
  const load = async (): Promise<Loaded> => {
    try {
      return { report: await loadBasReport(businessId, start, end), failure: '' };
    } catch (error) {
      return { failure: wordsOf(error) };
    }
  };
  // Until a new load has ended, the last result's report stays, but not its failure.
  // eslint-disable-next-line react/exhaustive-deps -- the last two only ask for another load
  const { data, latest, reload } = useLoad(load, [businessId, start, end, revision, retries]);
  const { report, failure }: Loaded = data ?? { report: latest?.report, failure: '' };

  const [running, setRunning] = useState<Action | null>(null);
  const [failed, setFailed] = useState<Loaded>();
  const run = useOneAtATime(async (action: Action) => {
    if (!report) return;
    setFailed(undefined);
    if (!(await isConfirmed(action, report))) return;
    setRunning(action);
    try {
      await DO[action](report, businessId);
      if (action !== 'export') await reload();
    } catch (error) {
      setFailed({ report, failure: wordsOf(error) });
    } finally {
      setRunning(null);
    }
  });

  return {
    report,
    failure,
    retry: () => setRetries(retries + 1),
    run: (action: Action) => void run(action),
    running,
    /** Why the last action failed, until the report is loaded again. */
    actionFailure: failed?.report === report ? failed?.failure : '',
  };
}

const DO: Record<Action, (report: BasReport, businessId: string) => Promise<unknown>> = {
  export: shareBasWorkpapers,
  lodge: ({ period }, businessId) => markBasLodged(businessId, period.start, period.end, period.basis),
  unlodge: async ({ lodgement }, businessId) => lodgement && unlodgeBas(businessId, lodgement.id),
};

async function isConfirmed(action: Action, { period }: BasReport): Promise<boolean> {
  if (action === 'export') return true;
  const inWords = (day: string) => mediumDay(day, getDateLocale('AU'));
  const days = { first: inWords(period.start), last: inWords(period.end) };
  return action === 'lodge'
    ? confirmDialog({
        title: t('bas.markLodgedTitle'),
        message: t('bas.markLodgedBody', days),
        confirmText: t('bas.markLodged'),
      })
    : confirmDialog({
        title: t('bas.unlodgeTitle'),
        message: t('bas.unlodgeBody', days),
        confirmText: t('bas.unlodge'),
        destructive: true,
      });
}

/** The failure's message. For the app's own codes, a general text. */
function wordsOf(failure: unknown): string {
  const message = messageOf(failure);
  return ['', 'bas_unavailable', 'share_unavailable'].includes(message) ? t('bas.loadFailed') : message;
}
