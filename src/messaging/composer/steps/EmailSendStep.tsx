import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { t, tPlural } from '@/i18n/messages';
import { Preview } from '../../ui/Preview';
import { canSendEmail, openPropertyEmail, sendEmail } from '../sendEmail';
import type { Draft, StepProps } from '../types';
import { Recipients } from '../ui/Recipients';
import { bookingSummary, clientsPhrase, emailPreview, mailAppBody } from '../words';

/** Whether the e-mail counts as an answer to a client who has unsubscribed. Only the phone's mail app can send it. */
const isAnswer = ({ mailAppAddress, needsMailApp }: Draft): boolean => !!mailAppAddress && !needsMailApp;

export function EmailSendStep({ store, draft }: StepProps) {
  const { headline, preview, sendLabel } = wordsOf(draft);
  return (
    <>
      <Recipients headline={headline} draft={draft} />
      <Preview title={t('phase6.preview')} text={preview} />
      {draft.mailAppAddress ? (
        <Button
          label={t(isAnswer(draft) ? 'bulkEmail.openMailApp' : 'phase6.openEmailApp')}
          icon="open-outline"
          disabled={!mailAppBody(draft)}
          onPress={() => void openPropertyEmail(store)}
        />
      ) : null}
      <InlineError message={draft.error} />
      {isAnswer(draft) ? null : (
        <Button
          label={draft.send === 'sending' ? t('phase6.sending') : sendLabel}
          disabled={draft.send !== 'ready' || !canSendEmail(draft)}
          onPress={() => void sendEmail(store)}
        />
      )}
    </>
  );
}

function wordsOf(draft: Draft) {
  const [visits, clients] = [draft.bookingsToSend.length, isAnswer(draft) ? 1 : draft.recipients.length];
  return draft.isBookingMode
    ? {
        headline: tPlural('phaseB2.bookingEmailHeadline', visits, { clients: clientsPhrase(draft) }),
        preview: bookingSummary(draft),
        sendLabel: tPlural('phaseB2.sendBookingEmails', visits),
      }
    : {
        headline: tPlural('phaseB2.emailClients', clients),
        preview: isAnswer(draft) ? mailAppBody(draft) : emailPreview(draft),
        sendLabel: tPlural('phaseB2.sendToClients', clients),
      };
}
