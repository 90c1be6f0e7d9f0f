import type { ComponentType } from 'react';
import { Loading } from '@/app/ui/Loading';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { FormGuideCard } from '@/app/firstRun/guide';
import { shownQuoteStage } from '../derived';
import { useWizardState } from '../store';
import type { QuoteStage, Wizard, WizardStep } from '../types';
import { CrewScreen, DateScreen } from './dayScreens';
import {
  DeliveryScreen,
  ProcessingScreen,
  QuoteDoneScreen,
  VisitChoiceScreen,
  VisitBookedScreen,
} from './quoteScreens';
import { RecoveryUnavailable, SeasonalRecovery } from './recoveryScreens';
import { ReviewScreen, SeasonEndScreen } from './seasonScreens';
import { TimeScreen } from './TimeScreen';
import { ClientScreen, FrequencyScreen, ServiceScreen } from './workScreens';

// A screen connects a step to the wizard's state and moves. The step itself knows nothing of the wizard.
const SCREENS: Record<WizardStep | QuoteStage, ComponentType<{ w: Wizard }>> = {
  client: ClientScreen,
  service: ServiceScreen,
  frequency: FrequencyScreen,
  crew: CrewScreen,
  date: DateScreen,
  time: TimeScreen,
  seasonEnd: SeasonEndScreen,
  review: ReviewScreen,
  visit_choice: VisitChoiceScreen,
  visit_done: VisitBookedScreen,
  delivery: DeliveryScreen,
  processing: ProcessingScreen,
  done: QuoteDoneScreen,
};

/** An unfinished booking of a season is shown instead of the steps. */
export function WizardContent({ w }: { w: Wizard }) {
  useLanguage();
  const { recoveryLoad, draftOfferPending, pendingSeasonal, orderReceipt, step, isQuote } = useWizardState(w);
  if (recoveryLoad === 'loading') return <Loading />;
  if (recoveryLoad === 'error') return <RecoveryUnavailable w={w} />;
  // The client step's search would open the keyboard over the question about the draft.
  if (draftOfferPending) return <Loading />;
  if (pendingSeasonal && !orderReceipt) return <SeasonalRecovery w={w} pending={pendingSeasonal} />;

  const { onSkipGuide } = w.props;
  const Screen = SCREENS[shownQuoteStage(w) ?? step];
  return (
    <>
      {onSkipGuide && !isQuote ? (
        <FormGuideCard
          title={t(step === 'client' ? 'firstRun.clientTitle' : 'firstRun.jobTitle')}
          body={t(step === 'client' ? 'firstRun.guideBody' : 'firstRun.jobBody')}
          onSkip={onSkipGuide}
        />
      ) : null}
      <Screen w={w} />
    </>
  );
}
