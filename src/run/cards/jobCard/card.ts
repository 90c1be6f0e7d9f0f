import { resolveBusinessTz } from '@/core/businessDay';
import { alertDialog } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { type CardAction, type CardStatus, getJobCardStatus } from '../cardStatus';
import { isClosed, resolveHomeJobAction } from '../jobAction';
import { type CardTimer, cardTimerOf } from '../cardTimer';
import type { JobCardProps } from './types';

/** The same gap as below a `WorkCard`. */
export const CARD_GAP = 10;

/** The card's props, and the values that follow from them. All parts of the card use these. */
export interface Card extends JobCardProps {
  crew: boolean;
  closed: boolean;
  dragging: boolean;
  /** Without notes and most controls. */
  slim: boolean;
  status: CardStatus;
  action: CardAction | null;
  timer: CardTimer;
}

export function cardOf(props: JobCardProps): Card {
  const { item, tzid } = props;
  const crew = props.variant === 'crew';
  const dragging = props.dragging ?? props.isActive ?? false;
  // If the host can't charge, the client is invoiced as if they had no saved card.
  const has_authority = item.has_authority && !!props.onCompleteCharge;
  const status = getJobCardStatus({ ...item, has_authority }, tzid);
  return {
    ...props,
    crew,
    closed: isClosed(item),
    dragging,
    slim: dragging || !!props.compact,
    status,
    action: resolveHomeJobAction(item, status, crew),
    timer: cardTimerOf(item, { ...props, crew, zone: resolveBusinessTz(tzid), viewerId: getCachedUserId() }),
  };
}

export function openClient({ item: { clientId }, navigation }: Card): void {
  if (clientId) navigation?.navigate('ClientDetails', { clientId });
}

export const explainFailedEmail = ({ clientName }: { clientName?: string | null }): Promise<void> =>
  alertDialog({
    title: t('jobCard.emailBouncedTitle'),
    message: t('jobCard.emailBouncedBody', { name: clientName || t('term.client').toLowerCase() }),
  });
