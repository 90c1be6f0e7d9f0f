import { useCallback, useEffect, useRef, useState } from 'react';
import { currentBusinessId, getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { ensureModelConsent } from '@/core/modelConsent';
import { t } from '@/i18n/messages';
import type {
  DirectionQuestion,
  SettleChoice,
  StatementFileRead,
  StatementReading,
} from '../../../supabase/functions/_shared/bank/types';
import { confirmPayments, type ReconcileSummary } from './confirmPayments';
import { pickStatement, type Statement, StatementRefused, type StatementSource } from './pickStatement';
import { type CreditDirection, readStatement } from './readStatement';
import { invoke, reconciliationCurrency, ReconcileCallError } from './reconcileCall';
import {
  chooseCandidate,
  countOf,
  dismissReview,
  unchosenReview,
  haveClash,
  initialReview,
  type RefusalProgress,
  rejectionBody,
  type Selection,
  selectedItems,
  toggleMatched,
  withRefusal,
} from './review';
import { blocksPreselect, readFileInfo } from './statementFiles';

const REFUSAL_MS = 20_000;

type Phase = 'idle' | 'processing' | 'declined' | 'direction' | 'review' | 'error' | 'confirming' | 'done';

type Findings = Omit<StatementReading, 'fileRead' | 'matched' | 'review'>;

interface FlowState extends Selection, Findings {
  phase: Phase;
  errorMsg: string | null;
  /** How a PDF or photo was read. */
  fileRead: StatementFileRead | null;
  /** A PDF or photo is being read, which takes longer. */
  readingFile: boolean;
  directionSamples: Pick<DirectionQuestion, CreditDirection>;
  progress: { done: number; total: number };
  summary: ReconcileSummary;
}

const INITIAL: FlowState = {
  phase: 'idle',
  errorMsg: null,
  matched: [],
  review: [],
  already: [],
  unmatched: [],
  ignored: { debits: 0, invalid: 0 },
  stripePayouts: 0,
  duplicateCount: 0,
  truncated: false,
  fileRead: null,
  readingFile: false,
  invoiceIndex: {},
  directionSamples: { positive: [], negative: [] },
  progress: { done: 0, total: 0 },
  summary: { paidCount: 0, totalAmount: 0, failures: [], warnings: [] },
};

export type ReconcileFlow = ReturnType<typeof useReconcileFlow>;

/** A reset starts a new run. Results that arrive for the old one are dropped. */
interface Run {
  isBusy: boolean;
  /** The business for which the file was picked. */
  business: string | null;
  /** Kept for `resume` if the user let no AI model read the file, or must still say which amounts are deposits. */
  statement: Statement | null;
}

const newRun = (): Run => ({ isBusy: false, business: null, statement: null });

const wordsOf = (failure: unknown): string =>
  failure instanceof StatementRefused || failure instanceof ReconcileCallError
    ? failure.message
    : t('invoices.reconcileReadError');

/** Leads from one statement's file to the payments that the user confirms. The file itself isn't stored. */
export function useReconcileFlow(onDone?: () => void, csvOnly = false) {
  const [state, setState] = useState(INITIAL);
  const run = useRef(newRun());
  useEffect(
    () => () => {
      run.current = newRun();
    },
    [],
  );

  const change = (fields: Partial<FlowState>) => setState((old) => ({ ...old, ...fields }));
  const isCurrent = (mine: Run) => run.current === mine;
  const isSameBusiness = (mine: Run) => mine.business === currentBusinessId();

  const reset = useCallback(() => {
    run.current = newRun();
    setState(INITIAL);
  }, []);

  async function whileBusy(task: (mine: Run) => Promise<void>): Promise<void> {
    const mine = run.current;
    if (mine.isBusy) return;
    mine.isBusy = true;
    try {
      await task(mine);
    } catch (failure) {
      if (isCurrent(mine)) change({ phase: 'error', errorMsg: wordsOf(failure) });
    } finally {
      mine.isBusy = false;
    }
  }

  const pick = (source: StatementSource) =>
    whileBusy(async (mine) => {
      mine.business = currentBusinessId();
      const onPicked = () => {
        if (isCurrent(mine)) change({ phase: 'processing', readingFile: false });
        return isCurrent(mine);
      };
      const statement = await pickStatement(source, { csvOnly, onPicked });
      if (statement && isCurrent(mine)) await send(mine, statement);
    });

  async function send(mine: Run, statement: Statement, direction?: CreditDirection): Promise<void> {
    const isFile = 'fileBase64' in statement;
    mine.statement = null;
    change({ phase: 'processing', errorMsg: null, readingFile: isFile });
    const isRefused = isFile && !(await ensureModelConsent('reading', { isNeeded: true }));
    if (!isCurrent(mine)) return;
    if (isRefused) {
      mine.statement = statement; // a photo from the app's camera is stored nowhere else
      change({ phase: 'declined' });
      return;
    }
    const answer = await readStatement(statement, direction);
    if (!isCurrent(mine)) return;
    if (!isSameBusiness(mine)) {
      reset();
    } else if ('needsDirection' in answer) {
      mine.statement = statement;
      change({ phase: 'direction', directionSamples: answer });
    } else {
      showReading(answer);
    }
  }

  function showReading({ fileRead: rawFileRead, ...reading }: StatementReading): void {
    const fileRead = readFileInfo(rawFileRead);
    const isSure = !blocksPreselect(fileRead);
    const matched = reading.matched.map((match) => ({ ...match, checked: isSure }));
    const review = isSure ? initialReview(reading.review, matched) : unchosenReview(reading.review);
    change({ ...reading, phase: 'review', fileRead, matched, review });
    logger.logEvent('reconcile_parsed', { matched: matched.length, review: review.length });
  }

  async function resume(direction?: CreditDirection): Promise<void> {
    const { statement } = run.current;
    if (!statement || !isSameBusiness(run.current)) return;
    await whileBusy((mine) => send(mine, statement, direction));
  }

  function select(choose: (selection: Selection) => Partial<Selection>): void {
    if (!run.current.isBusy) setState((old) => ({ ...old, ...choose(old) }));
  }

  async function rejectShort(index: number, key: string): Promise<void> {
    const mine = run.current;
    const body = rejectionBody(state.review[index], key);
    if (mine.isBusy || !body) return;
    const note = (refusal: RefusalProgress, errorMsg?: string) => {
      if (!isCurrent(mine)) return;
      setState((old) => ({
        ...old,
        review: withRefusal(old.review, index, key, refusal),
        errorMsg: errorMsg ?? old.errorMsg,
      }));
    };
    change({ errorMsg: null });
    note('sending');
    try {
      await invoke('confirm-statement-payment', body, REFUSAL_MS);
      note('stored');
    } catch (failure) {
      note('failed', wordsOf(failure));
    }
  }

  const items = selectedItems(state);

  async function confirm(): Promise<void> {
    if (run.current.isBusy || !items.length) return;
    if (haveClash(items) || !isSameBusiness(run.current)) {
      change({ errorMsg: t('invoices.reconcileSelectionChanged') });
      return;
    }
    await whileBusy(async (mine) => {
      const total = items.length;
      change({ phase: 'confirming', progress: { done: 0, total } });
      const summary = await confirmPayments(items, {
        invoiceIndex: state.invoiceIndex,
        isCurrent: () => isCurrent(mine) && isSameBusiness(mine),
        onProgress: (done) => isCurrent(mine) && change({ progress: { done, total } }),
      });
      if (!isCurrent(mine)) return;
      change({ phase: 'done', summary });
      if (isSameBusiness(mine)) onDone?.();
    });
  }

  return {
    ...state,
    currency: reconciliationCurrency(getCachedCountry()),
    confirmCount: items.reduce((sum, item) => sum + countOf(item), 0),
    pickAndUpload: () => pick('file'),
    takePhoto: () => pick('camera'),
    choosePhoto: () => pick('gallery'),
    resume,
    toggleMatched: (index: number) => select((old) => toggleMatched(old, index)),
    chooseCandidate: (index: number, keys: string[] | null, settle?: SettleChoice) =>
      select((old) => chooseCandidate(old, index, keys, settle)),
    rejectShort,
    dismissReview: (index: number) => select(({ review }) => ({ review: dismissReview(review, index) })),
    confirm,
    reset,
  };
}
