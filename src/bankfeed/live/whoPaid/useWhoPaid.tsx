import { type ReactNode, useMemo, useState } from 'react';
import { Sheet } from '@/app/ui/Sheet';
import { t } from '@/i18n/messages';
import type { LiveFeed } from '../../../../supabase/functions/_shared/bank/types';
import type { FeedActionOptions } from '../../connections/liveFeedData';
import type { FeedInvoice, FeedPayment } from '../../types';
import {
  type WhoPaidAnswer,
  canSplit,
  choicesFor,
  startingWhoPaidAnswer,
  openInvoicesOf,
  splittableFor,
} from './choices';
import { WhoPaidPicker } from './WhoPaidPicker';

/** Further parts of the answer. At most one of them is set. */
export type WhoPaidExtra = Pick<FeedActionOptions, 'difference' | 'payerOverride' | 'invoiceIds'>;

/** What the sheet needs from the feed that opens it. */
interface WhoPaidHost {
  feed: LiveFeed | undefined;
  invoices: FeedInvoice[];
  /** An answer is on its way, and no other may be sent. */
  isBusy: boolean;
  confirm: (payment: FeedPayment, invoiceId: string, remember: boolean, extra?: WhoPaidExtra) => void;
}

interface WhoPaid {
  openPicker: (payment: FeedPayment) => void;
  /** Whether the payment may have paid several invoices together. */
  canPick: (payment: FeedPayment) => boolean;
  sheet: ReactNode;
}

/** The sheet in which the owner says which invoices a payment paid. */
export function useWhoPaid({ feed, invoices, isBusy, confirm }: WhoPaidHost): WhoPaid {
  const [answer, setAnswer] = useState<WhoPaidAnswer | null>(null);
  const open = useMemo(() => openInvoicesOf(feed, invoices), [feed, invoices]);
  const close = () => setAnswer(null);
  const choices = (payment: FeedPayment) => choicesFor(payment, feed, invoices);
  return {
    openPicker: (payment) => setAnswer(startingWhoPaidAnswer(payment, choices(payment))),
    canPick: (payment) => canSplit(splittableFor(payment, open)),
    sheet: (
      <Sheet
        ownCloseButton
        scrollsItself
        title={t('bankFeed.whoPaid')}
        visible={answer !== null}
        onClose={close}
      >
        {answer ? (
          <WhoPaidPicker
            answer={answer}
            choices={choices(answer.payment)}
            isBusy={isBusy}
            onChange={(change) => setAnswer({ ...answer, ...change })}
            onConfirm={(...given) => {
              close();
              confirm(answer.payment, ...given);
            }}
            onClose={close}
          />
        ) : null}
      </Sheet>
    ),
  };
}
