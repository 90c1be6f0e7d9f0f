/*
 * Looks up the client's coming visits after an invoice and turns the answer into one of two cards,
 * or nothing. A next visit that may be moved wins over an offer to book again. The lookup starts
 * on mount, even while another question holds the card back, so the answer may be ready once that
 * is settled. Dismissal is kept in local state and lasts as long as the component stays mounted.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/app/ui/Button';
import { RetryRow } from '@/app/ui/RetryRow';
import { useLoad } from '@/app/ui/useLoad';
import { canOfferRebook, canOfferReschedule } from '../../invoiceVisits';
import { logger } from '@/core/logging/logger';
import { shortDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { normalizeFrequency } from '@/jobs/frequencies';
import type { BilledClient } from '../../types';
import { fetchFutureVisit } from './doneData';
import { inPrompt, Prompt } from './Prompt';

interface Props {
  jobId: string;
  /** Where the work was done. Null means the client's own address, and undefined an unknown address. */
  propertyId?: string | null;
  frequency?: string | null;
  client: BilledClient;
  service?: string | null;
  isCharge: boolean;
  /** Another question is to be answered first. */
  isHeldBack: boolean;
  onRebook?: () => void;
  onReschedule?: (jobId: string) => void;
}

/** After one-off work: offers to move the client's next visit, or to book one if there is none. */
export function NextVisitPrompt(props: Props) {
  const { jobId, propertyId, client, service, isCharge, isHeldBack, onRebook, onReschedule } = props;
  // Looks again when the client, the billed job, the service or the address changes.
  const future = useLoad(
    () => fetchFutureVisit(client.id, jobId, service, propertyId),
    [client.id, jobId, service, propertyId],
  );
  const [isDismissed, setIsDismissed] = useState(false);

  const recurs = !!normalizeFrequency(props.frequency);
  // While this is undefined, both cards stay hidden and neither is logged as shown.
  const found = isHeldBack || isDismissed ? undefined : future.data;
  const nextVisit = found && canOfferReschedule(!!found.nextVisit, recurs) ? found.nextVisit : null;
  // A series that is booked for an archived client would end after its first visit.
  const mayBook = !client.archived && !!onRebook;
  // Goes by hasFutureVisit, which is a separate answer from nextVisit: having no visit to move is
  // not enough to offer a booking.
  const offersRebook = !!found && mayBook && canOfferRebook(found.hasFutureVisit, recurs);
  const nextJobId = nextVisit?.id;

  // An effect event reads the latest jobId and isCharge without making them dependencies, so a
  // change in those alone doesn't log the card again.
  const logShown = useEffectEvent(() => {
    if (nextJobId) logger.logEvent('next_visit_prompt_shown', { jobId, nextJobId });
    else logger.logEvent('rebook_prompt_shown', { jobId, isCharge });
  });
  // Logs when a card appears, and again if the next visit's id changes. After a dismissal both
  // values are falsy, so nothing is logged.
  useEffect(() => {
    if (nextJobId || offersRebook) logShown();
  }, [nextJobId, offersRebook]);

  if (future.failure && !isDismissed) {
    return <RetryRow action="" message={t('invoiceWizard.nextVisitLookupFailed')} onRetry={future.reload} />;
  }

  if (nextVisit) {
    // Only this button logs that the visit was kept. The card's close button dismisses without an
    // event.
    const keep = () => {
      logger.logEvent('next_visit_prompt_kept', { jobId, nextJobId });
      setIsDismissed(true);
    };
    // Doesn't dismiss the card, which stays if the parent leaves this step on screen.
    const reschedule = () => {
      logger.logEvent('next_visit_prompt_rescheduled', { jobId, nextJobId });
      onReschedule?.(nextVisit.id);
    };
    return (
      <Prompt
        title={t('invoiceWizard.rescheduleNextVisitQuestion')}
        lines={[`${shortDay(nextVisit.scheduled_date!)} · ${nextVisit.service_type}`]}
        onDismiss={() => setIsDismissed(true)}
      >
        <Button variant="quiet" label={t('invoiceWizard.keepNextVisit')} onPress={keep} style={inPrompt} />
        <Button
          label={t('invoiceWizard.rescheduleNextVisit')}
          disabled={!onReschedule}
          onPress={reschedule}
          style={inPrompt}
        />
      </Prompt>
    );
  }

  if (!offersRebook) return null;
  // Serves the close button as well as "No thanks", so here both count as declining.
  const decline = () => {
    logger.logEvent('rebook_prompt_declined', { jobId });
    setIsDismissed(true);
  };
  const question = client.name
    ? t('invoiceWizard.bookAgainQuestionNamed', { client: client.name })
    : t('invoiceWizard.bookAgainQuestion');
  return (
    <Prompt title={question} onDismiss={decline}>
      <Button variant="quiet" label={t('invoiceWizard.noThanks')} onPress={decline} style={inPrompt} />
      <Button label={t('invoiceWizard.bookThemIn')} onPress={() => onRebook()} style={inPrompt} />
    </Prompt>
  );
}
