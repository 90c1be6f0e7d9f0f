/** What the header, the menu and the filters point out; the choice of light or dark. */
export const phase10 = {
  appearance: 'Appearance',
  bank: {
    one: '{count} bank payment needs you',
    other: '{count} bank payments need you',
  },
  bankBroken: 'Bank connection needs attention',
  bankUnavailable: 'Bank review is unavailable. Open Payments to retry.',
  bounced: {
    one: '{count} invoice email did not arrive',
    other: '{count} invoice emails did not arrive',
  },
  dark: 'Dark',
  declined: {
    one: '{count} payment declined',
    other: '{count} payments declined',
  },
  emailUnavailable: 'Invoice email status is unavailable. Open Invoices to retry.',
  light: 'Light',
  ninePlus: '9+',
  ninetyNinePlus: '99+',
  notDone: {
    one: '{count} job needs finishing',
    other: '{count} jobs need finishing',
  },
  noticeBounced: {
    one: '{count} visit notice did not arrive',
    other: '{count} visit notices did not arrive',
  },
  offlineNotes: {
    one: '{count} offline note to turn into a job',
    other: '{count} offline notes to turn into jobs',
  },
  owed: {
    one: '{count} invoice awaiting payment',
    other: '{count} invoices awaiting payment',
  },
  quotes: {
    one: '{count} accepted quote to book',
    other: '{count} accepted quotes to book',
  },
  seasonal: {
    one: '{count} seasonal plan needs you',
    other: '{count} seasonal plans need you',
  },
  setup: 'Payment setup needs you',
  system: 'Phone setting',
  toInvoice: {
    one: '{count} job to invoice',
    other: '{count} jobs to invoice',
  },
};
