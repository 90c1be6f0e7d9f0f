import type { Temporal } from 'temporal-polyfill';
import type { NewRow } from '../rows.ts';

export const demoNews = (now: Temporal.Instant): (NewRow<'app_updates'> & { id: string })[] => [
  {
    id: '00000000-0000-4000-8000-00000000a001',
    title: 'Move a rained-out day in one go',
    body: 'Tap the weather above your run, choose where the jobs go, and tell all clients at once.',
    published_at: now.subtract({ hours: 2 * 24 }).toString(),
    is_active: true,
  },
  {
    id: '00000000-0000-4000-8000-00000000a002',
    title: 'Receipts type themselves',
    body: 'Take a photo of a receipt, and Tavrel fills in the amount, the day and the shop.',
    published_at: now.subtract({ hours: 9 * 24 }).toString(),
    is_active: true,
  },
];
