/*
 * Lets the user choose between booking a site visit before quoting and sending the quote now. The
 * chips between the two cards set the length of the visit through the host; only the cards and the
 * back button call a handler that leads on or back.
 */
import { Chip } from '@/app/ui/Chip';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { SITE_VISIT_MINUTE_OPTIONS } from '../../quote/visitLengths';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { ChoiceStep } from '@/invoicing/delivery/ChoiceStep';
import { LabelledChips } from '@/invoicing/delivery/LabelledChips';

interface Props {
  /**
   * A chip is marked only if this equals one of the options; with another length none is.
   */
  minutes: number;
  setMinutes: (minutes: number) => void;
  /** The draft quote is being saved. */
  busy?: boolean;
  onBookVisit: () => void;
  onSendNow: () => void;
  onBack?: () => void;
}

export function StepQuoteVisitChoice({ minutes, setMinutes, busy, onBookVisit, onSendNow, onBack }: Props) {
  useLanguage();
  // While `busy` is set, both cards and the way back are off, so a second tap can't start another
  // move during the saving. The chips stay usable, as they only change a number.
  return (
    <ChoiceStep title={t('siteVisit.stepTitle')} isBusy={busy} onBack={onBack}>
      <ChoiceCard
        variant="main"
        icon="calendar-outline"
        title={t('siteVisit.bookTitle')}
        detail={t('siteVisit.bookSub')}
        busy={busy}
        onPress={onBookVisit}
      />
      <LabelledChips label={t('siteVisit.visitLength')}>
        {SITE_VISIT_MINUTE_OPTIONS.map((option) => (
          <Chip
            key={option}
            fills
            label={t('siteVisit.minutes', { minutes: option })}
            selected={option === minutes}
            onPress={() => setMinutes(option)}
          />
        ))}
      </LabelledChips>
      <ChoiceCard
        icon="paper-plane-outline"
        title={t('siteVisit.sendTitle')}
        detail={t('siteVisit.sendSub')}
        disabled={busy}
        onPress={onSendNow}
      />
    </ChoiceStep>
  );
}
