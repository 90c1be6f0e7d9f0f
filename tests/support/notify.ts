import type { NotifyVisit } from '@/messaging/notify/types';

let made = 0;

/** A visit of Thursday, 5 March 2026, as the notify wizard lists it. Its client has a phone and an e-mail. */
export function aNotifyVisit(fields: Partial<NotifyVisit> = {}): NotifyVisit {
  made += 1;
  return {
    jobId: `job ${made}`,
    clientId: `client ${made}`,
    name: 'Ada Fern',
    date: '2026-03-05',
    address: null,
    eta: null,
    etaExact: false,
    service: 'Lawn mowing',
    runOrder: 0,
    email: 'ada@mail.example',
    phone: '0412555100',
    useWhatsapp: false,
    siteEmail: false,
    isUnsubscribed: false,
    confirmedAt: null,
    emailStatus: null,
    ...fields,
  };
}
