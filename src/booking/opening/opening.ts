import { startingState } from '../store';
import type { QuickAddProps, Wizard, WizardState } from '../types';
import { loadCrew } from './crew';
import { offerDraftRestore } from './draftOffer';
import { autosaveDraft } from './draftSaving';
import { findFirstStep, loadPreferredDay } from './firstStep';
import { clearUnreadableRecords, openStepsWhenReady } from './gate';
import { prefilled } from './prefill';
import { loadRoutePrefs } from './routePrefs';
import { proposeUsualServices } from './usualService';

/** One start of a wizard. `restartWizard` starts it again after an unfinished booking is dealt with. */
interface Run {
  isCurrent: () => boolean;
  stop: () => void;
  firstStep: Promise<Partial<WizardState>>;
}

const runs = new WeakMap<Wizard, Run>();

/** Brings the wizard to its first step, and saves its draft from then on. */
export async function startOpening(w: Wizard): Promise<void> {
  stopOpening(w);
  w.store.set({ recoveryLoad: 'loading', ...prefilled(w.props) });
  const isCurrent = () => w.isOpen() && runs.get(w) === run;
  const stops = [autosaveDraft(w), proposeUsualServices(w)];
  const run: Run = {
    isCurrent,
    stop: () => stops.forEach((stop) => stop()),
    firstStep: findFirstStep(w, loadCrew(w, isCurrent)),
  };
  runs.set(w, run);
  void loadRoutePrefs(w);
  void loadPreferredDay(w);
  await enter(w, run);
}

export function stopOpening(w: Wizard): void {
  runs.get(w)?.stop();
  runs.delete(w);
}

async function enter(w: Wizard, run: Run): Promise<void> {
  const hasPassed = await openStepsWhenReady(w, run.firstStep, run.isCurrent);
  if (hasPassed && w.store.get().draftOfferPending) await offerDraftRestore(w);
}

/** The "Retry" button after the phone's records couldn't be read. If that fails too, the owner may clear them. */
export async function retryRecoveryLoad(w: Wizard): Promise<void> {
  const run = runs.get(w);
  if (!run || w.store.get().recoveryLoad !== 'error') return;
  await enter(w, run);
  if (w.store.get().recoveryLoad === 'error') w.store.set({ recoveryDismissable: true });
}

/** Removes records that can't be read. Otherwise, jobs could never be booked on this phone again. */
export async function clearUnreadableRecovery(w: Wizard): Promise<void> {
  if (await clearUnreadableRecords()) await retryRecoveryLoad(w);
}

/**
 * Whether the wizard has found an unfinished booking, but was opened for other work. Finishing that booking must not
 * report success to the caller, who waits for the other work.
 */
export function isOpenedForOtherWork(w: Wizard): boolean {
  const { orderReceipt, pendingSeasonal } = w.store.get().leftovers ?? {};
  if (!(orderReceipt || pendingSeasonal) || !hasPreset(w.props)) return false;
  const { bushData, initialQuote } = w.props;
  const sources = [
    orderReceipt?.bushNoteId,
    orderReceipt?.quoteId,
    pendingSeasonal?.booking.p_first_job?.origin_quote_id,
  ];
  return !sources.some((id) => id && (id === bushData?.id || id === initialQuote?.id));
}

const hasPreset = (props: QuickAddProps): boolean =>
  !!(
    props.jobToReschedule ||
    props.initialClient ||
    props.bushData ||
    props.seasonalMode ||
    props.startAsQuote
  );

// A restart keeps these. Apart from `saving`, they were loaded for the business and the preset client, and nothing
// would load them again.
const KEPT = [
  'saving',
  'presets',
  'dayStart',
  'homePos',
  'routeDirection',
  'properties',
  'clientNote',
  'loadedClientNote',
  'clientFrequency',
  'quoteValidity',
] as const;

/** May be called during a save: the steps appear once that has ended. */
export function restartWizard(w: Wizard): void {
  if (!w.isOpen()) return;
  const state = w.store.get();
  w.store.set({ ...startingState(w.props), ...Object.fromEntries(KEPT.map((name) => [name, state[name]])) });
  void startOpening(w);
}
