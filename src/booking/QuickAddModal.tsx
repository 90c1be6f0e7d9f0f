import { useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { useDayLoads } from './day/useDayLoads';
import { useSeriesGuard } from './day/useSeriesGuard';
import { useOpening } from './opening/useOpening';
import { WizardContent } from './screens/WizardContent';
import type { QuickAddProps, Wizard } from './types';
import { wizardTitle } from './ui/heading';
import { WizardFrame } from './ui/WizardFrame';
import { useWizardLoads } from './useWizardLoads';
import { createWizardOpener, type OpenableWizard } from './wizard';

const neverChanges = () => () => {};

/** The wizard in which work is booked, quoted and rescheduled. */
export function QuickAddModal(props: QuickAddProps) {
  const { visible, onClose, onClosed } = props;
  const { w, count } = useLatestOpening(props);

  // A job can become a quote while the wizard is open, and the title follows.
  const title = useSyncExternalStore(w?.store.subscribe ?? neverChanges, () =>
    w ? wizardTitle(w) : undefined,
  );

  function onGone(): void {
    // The wizard may have been opened again while it slid out.
    if (visible || !w) return;
    onClose();
    onClosed?.();
  }

  return (
    <>
      {w && visible ? <BackgroundWork key={count} w={w} /> : null}
      <PageSheet
        isFullScreen
        reachesEdge
        visible={visible}
        title={title}
        onClose={onClose}
        onDismiss={onGone}
      >
        {w ? (
          <WizardFrame key={count} w={w}>
            <WizardContent w={w} />
          </WizardFrame>
        ) : null}
      </PageSheet>
    </>
  );
}

/** Creates a wizard each time the modal opens. A closed wizard stays, as it is visible while it slides out. */
function useLatestOpening(props: QuickAddProps) {
  const { visible } = props;
  const [nextOpening] = useState(createWizardOpener);
  const [latest, setLatest] = useState({ visible: false, count: 0, w: null as OpenableWizard | null });
  if (latest.visible !== visible) {
    setLatest(visible ? { visible, count: latest.count + 1, w: nextOpening(props) } : { ...latest, visible });
  }

  const { w } = latest;
  useLayoutEffect(() => {
    if (!visible) return w?.hide();
    w?.show();
    return w?.abandon;
  }, [w, visible]);
  useLayoutEffect(() => {
    if (visible) w?.update(props);
  });
  return latest;
}

/**
 * Loads and saves data in the background. Unmounted as soon as the wizard closes, while the screens still slide out.
 */
function BackgroundWork({ w }: { w: Wizard }) {
  useOpening(w);
  useWizardLoads(w);
  useDayLoads(w);
  useSeriesGuard(w);
  return null;
}
