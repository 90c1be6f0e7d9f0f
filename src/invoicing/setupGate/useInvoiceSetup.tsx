import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { Row } from '@/core/database';
import { InvoiceSetupPanel, type SetupRequest } from './InvoiceSetupPanel';
import { fetchInvoiceSetup } from './setupData';

type Answer = Row<'profiles'> | null;

export interface InvoiceSetupGate {
  /**
   * Resolves with the business's row once its tax details are confirmed, or with null if the gate is cancelled or
   * unmounted. `force` shows the panel even if they are confirmed.
   */
  ensureReady: (force?: boolean) => Promise<Answer>;
  /** Whether the user owns the business, as of the last load. */
  isOwner: () => boolean;
  cancel: () => void;
  active: boolean;
  /** The panel, which the screen shows while the gate is active. It doesn't scroll by itself. */
  content: ReactNode;
}

const LOADING: SetupRequest = { profile: null, owner: false, loading: true, failed: false };

/** Has the owner confirm how the business handles tax, before its first invoice or quote. */
export function useInvoiceSetup(): InvoiceSetupGate {
  const [request, setRequest] = useState<(SetupRequest & { load: number }) | null>(null);
  const pending = useRef<{ answer: Promise<Answer>; resolve: (answer: Answer) => void; force: boolean }>(
    null,
  );
  const latestLoad = useRef(0);
  const owner = useRef(false);

  const finish = useStableCallback((answer: Answer) => {
    latestLoad.current += 1;
    pending.current?.resolve(answer);
    pending.current = null;
    setRequest(null);
  });
  const cancel = useStableCallback(() => finish(null));
  useEffect(() => cancel, [cancel]);

  const startLoad = useStableCallback(async () => {
    const load = ++latestLoad.current;
    owner.current = false;
    setRequest({ ...LOADING, load });
    const setup = await fetchInvoiceSetup().catch(() => null);
    if (load !== latestLoad.current) return;
    owner.current = !!setup?.owner;
    if (setup?.profile.invoice_setup_complete && !pending.current?.force) finish(setup.profile);
    else setRequest({ ...LOADING, ...setup, loading: false, failed: !setup, load });
  });

  const ensureReady = useStableCallback((force: boolean = false) => {
    if (pending.current) return pending.current.answer;
    let resolve!: (answer: Answer) => void;
    const answer = new Promise<Answer>((settle) => (resolve = settle));
    pending.current = { answer, resolve, force };
    void startLoad();
    return answer;
  });

  // A save that ends after its panel has gone must not answer a later request.
  const complete = useStableCallback((load: number, saved: Answer) => {
    if (load === latestLoad.current) finish(saved);
  });

  return {
    ensureReady,
    isOwner: useStableCallback(() => owner.current),
    cancel,
    active: !!request,
    content: request && (
      <InvoiceSetupPanel
        key={request.load}
        request={request}
        onRetry={startLoad}
        onCancel={cancel}
        onComplete={(saved) => complete(request.load, saved)}
      />
    ),
  };
}
