import { useState, useSyncExternalStore } from 'react';
import { InlineError } from '@/app/ui/InlineError';
import { PageSheet } from '@/app/ui/PageSheet';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t } from '@/i18n/messages';
import { handleConfirm, handleUndo } from './flow';
import { createImportStore } from './store';
import { InputPhase } from './ui/InputPhase';
import { ConfirmedPhase, ProcessingPhase } from './ui/outcomes';
import { PreviewPhase } from './ui/PreviewPhase';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** The business's clients have changed, or may have. */
  onImported: () => void;
}

const TITLE_KEYS = {
  input: 'clients.importModalTitle',
  processing: 'clients.importModalTitle',
  preview: 'clients.importCheckTitle',
  confirmed: 'clients.importDoneTitle',
} as const;

/** Many clients at once from photos, files and pasted text: collect, review, confirm, and undo if need be. */
export function ImportClientsModal({ visible, ...props }: Props) {
  const [store] = useState(createImportStore);
  const state = useSyncExternalStore(store.subscribe, store.get);
  const { phase, result, isConfirming } = state;

  const onImported = useStableCallback(props.onImported);
  const close = useStableCallback(() => {
    if (store.get().isConfirming) return;
    store.reset();
    props.onClose();
  });

  return (
    <PageSheet
      reachesEdge
      visible={visible}
      title={t(TITLE_KEYS[phase])}
      isLocked={isConfirming}
      onClose={close}
    >
      <InlineError variant="banner" message={state.message} />
      {phase === 'input' ? <InputPhase store={store} state={state} /> : null}
      {phase === 'processing' ? <ProcessingPhase state={state} /> : null}
      {phase === 'preview' ? (
        <PreviewPhase store={store} state={state} onConfirm={() => handleConfirm(store, onImported)} />
      ) : null}
      {phase === 'confirmed' && result ? (
        <ConfirmedPhase
          result={result}
          isUndoing={state.isUndoing}
          onDone={close}
          onUndo={() => handleUndo(store, onImported, close)}
        />
      ) : null}
    </PageSheet>
  );
}
