import { useState } from 'react';
import type { Routes } from '@/app/navigation/routes';
import { useCardSize } from '@/run/cards/cardSize';
import { useScrollToMessages } from './useScrollToMessages';

const TABS = [
  ['jobs', 'phase5.jobs'],
  ['invoices', 'phase5.invoices'],
  ['messages', 'phase5.messages'],
] as const;

type Tab = (typeof TABS)[number][0];

function useFold() {
  const [isOpen, setIsOpen] = useState(false);
  return { isOpen, toggle: () => setIsOpen(!isOpen) };
}

/** The selected tab, and each tab's folded sections and card sizes. */
export function useTabs({ tab, attentionEvent }: Routes['ClientDetails'], seeFinances: boolean) {
  const asked = tab === 'messages' ? tab : 'jobs';
  const [chosen, select] = useState<Tab>(asked);
  // If an alert leads to the page while it is open, only the parameters change.
  const [followed, setFollowed] = useState({ tab, attentionEvent });
  if (followed.tab !== tab || followed.attentionEvent !== attentionEvent) {
    setFollowed({ tab, attentionEvent });
    if (tab) select(asked);
  }
  const offered = TABS.filter(([name]) => seeFinances || name !== 'invoices');

  return {
    offered,
    selected: offered.some(([name]) => name === chosen) ? chosen : 'jobs',
    select,
    /** Changes with each alert that leads here. */
    attentionEvent,
    messagesInView: useScrollToMessages(tab === 'messages', attentionEvent),
    jobHistory: useFold(),
    invoiceHistory: useFold(),
    sizes: {
      quotes: useCardSize('client-quotes', 'compact'),
      upcoming: useCardSize('client-upcoming', 'compact'),
      history: useCardSize('client-history', 'line'),
      invoices: useCardSize('client-invoices', 'line'),
    },
  };
}
