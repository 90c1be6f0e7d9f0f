import { useEffect, useRef, useState } from 'react';
import type { BookingClient } from '@/booking/types';
import type { Row } from '@/core/database';
import { toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { t } from '@/i18n/messages';
import type { LineItem } from '@/invoicing/lines/lineItems';
import type { WizardJob } from '@/invoicing/wizard/engine/types';
import { isToInvoice } from '@/jobs/toInvoice';
import { network } from '@/platform/network';
import { fetchVisitsToInvoice } from './visitData';

interface Flow {
  step: 'idle' | 'picking' | 'matching' | 'writing';
  client?: BookingClient;
  /** The likeliest first. */
  visits: Row<'jobs'>[];
  /** How many of them the user has turned down. */
  dismissed: number;
  /** The user has accepted the suggested visit. */
  isSelected: boolean;
  /** The wizard's lines from before the user accepted the suggested visit, or took that back. */
  preservedLines?: LineItem[];
}

const IDLE: Flow = { step: 'idle', visits: [], dismissed: 0, isSelected: false };

export type NewInvoiceFlow = ReturnType<typeof useNewInvoiceFlow>;

/** The steps to a new invoice: pick a client, look for a visit to invoice, open the wizard. */
export function useNewInvoiceFlow(onCreated: () => unknown) {
  const [flow, setFlow] = useState(IDLE);
  const [online, setOnline] = useState(true);
  const latestLookup = useRef(0);
  useEffect(() => network.subscribe((state) => setOnline(isNetReachable(state))), []);

  const candidate = flow.visits[flow.dismissed] ?? null;
  const pickerVisible = flow.step === 'picking' || flow.step === 'matching';

  /** Null if the network's state can't be read. */
  async function askIsOnline(): Promise<boolean | null> {
    const isOnline = await network.read().then(isNetReachable, () => null);
    if (isOnline !== null) setOnline(isOnline);
    return isOnline;
  }

  function close(): void {
    latestLookup.current += 1;
    setFlow(IDLE);
  }

  async function openPicker(): Promise<void> {
    if ((await askIsOnline()) === false) return toastError(t('home.newInvoiceOffline'));
    setFlow({ ...IDLE, step: 'picking' });
  }

  async function onClientChosen(client: BookingClient): Promise<void> {
    const lookup = ++latestLookup.current;
    setFlow({ ...IDLE, step: 'matching', client });
    const isOnline = await askIsOnline();
    const businessId = getCachedBusinessId();
    // The suggested visits are optional: an invoice can be written without them.
    const visits =
      isOnline && businessId ? await fetchVisitsToInvoice(businessId, client.id).catch(() => []) : [];
    if (lookup !== latestLookup.current) return;
    if (isOnline !== false) return setFlow({ ...IDLE, step: 'writing', client, visits });
    close();
    toastError(t('home.newInvoiceOffline'));
  }

  function acceptCandidate(lines: LineItem[]): void {
    if (!online || !candidate || flow.isSelected) return;
    const isTyped = lines.some(({ description, amount }) => description.trim() || amount > 0);
    setFlow({ ...flow, isSelected: true, preservedLines: isTyped ? lines : undefined });
  }

  function dismissCandidate(lines: LineItem[]): void {
    const preservedLines = flow.isSelected ? lines : flow.preservedLines;
    setFlow({ ...flow, dismissed: flow.dismissed + 1, isSelected: false, preservedLines });
  }

  return {
    online,
    pickerVisible,
    matching: flow.step === 'matching',
    openPicker,
    /** Does nothing once the wizard has taken the picker's place. */
    closePicker: () => (pickerVisible ? close() : undefined),
    onClientChosen,
    wizardVisible: flow.step === 'writing',
    syntheticJob: wizardJobFor(flow),
    candidate,
    candidateSelected: flow.isSelected,
    /** The client has finished visits besides the offered one, which alone the invoice can take over. */
    leavesVisits: flow.visits.some((visit) => visit !== candidate && isToInvoice(visit)),
    candidateDismissed: !candidate && flow.dismissed > 0,
    useCandidate: acceptCandidate,
    dismissCandidate,
    closeWizard: close,
    onCreated,
  };
}

function wizardJobFor({ client, visits, dismissed, isSelected, preservedLines }: Flow): WizardJob | null {
  if (!client) return null;
  const visit = isSelected && visits[dismissed];
  const common = { clients: client, _preservedLines: preservedLines };
  return visit
    ? { ...visit, ...common, _visitMatchConfirmed: true }
    : { id: 'standalone-inv-new', service_type: '', price: 0, ...common, _isStandaloneInvoice: true };
}
