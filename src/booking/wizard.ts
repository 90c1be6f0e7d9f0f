import { createWizardStore, isGuideMode } from './store';
import type { QuickAddProps, Wizard } from './types';

export interface OpenableWizard extends Wizard {
  /** Replaces the props, apart from those that set the mode. */
  update: (props: QuickAddProps) => void;
  show: () => void;
  hide: () => void;
  /** Call when the screen is unmounted while the wizard is open. The draft stays, as nobody has closed it. */
  abandon: () => void;
}

const modeOf = (props: QuickAddProps) => ({
  jobToReschedule: props.jobToReschedule,
  bushData: props.bushData,
  initialClient: props.initialClient,
  initialPropertyId: props.initialPropertyId,
  initialQuote: props.initialQuote,
  initialLines: props.initialLines,
  extraForInvoice: props.extraForInvoice,
  seasonalMode: props.seasonalMode,
  startAsQuote: props.startAsQuote,
  viewingDate: props.viewingDate,
});

/** The changeable props that affect the screens, as one text. If it differs, `update` renders the screens again. */
const drawnOf = (props: QuickAddProps): string =>
  [isGuideMode(props), !!props.onBulkImport, props.dayStartTime, props.country, props.timezone].join();

/** For one modal. The returned function creates a new wizard for each opening. */
export function createWizardOpener(): (props: QuickAddProps) => OpenableWizard {
  let count = 0;
  let shown: OpenableWizard | null = null;

  return (first) => {
    const mode = modeOf(first);

    // A save may end after its wizard was closed. The caller is still told, unless that would close the next wizard.
    const unlessReplaced =
      <Args extends unknown[]>(tell: (...args: Args) => unknown) =>
      (...args: Args) =>
        shown && shown !== opening ? undefined : tell(...args);

    const own = (given: QuickAddProps): QuickAddProps => ({
      ...given,
      ...mode,
      onClose: unlessReplaced(given.onClose),
      onSuccess: unlessReplaced(given.onSuccess),
      onJobBooked: given.onJobBooked && unlessReplaced(given.onJobBooked),
      onQuoteDraftReady: given.onQuoteDraftReady && unlessReplaced(given.onQuoteDraftReady),
    });

    let props = own(first);
    const opening: OpenableWizard = {
      store: createWizardStore(() => props),
      get props() {
        return props;
      },
      opening: () => count,
      isOpen: () => shown === opening,
      update(given) {
        const before = drawnOf(props);
        props = own(given);
        if (drawnOf(props) !== before) opening.store.set({});
      },
      show() {
        count += 1;
        shown = opening;
        props = { ...props, visible: true };
      },
      hide() {
        opening.abandon();
        props = { ...props, visible: false };
      },
      abandon() {
        if (shown !== opening) return;
        count += 1;
        shown = null;
      },
    };
    return opening;
  };
}
