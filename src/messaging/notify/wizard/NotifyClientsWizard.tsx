import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useSameValue } from '@/app/ui/useSameValue';
import { resolveBusinessTz } from '@/core/businessDay';
import { isOperator } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { HowStep } from './steps/HowStep';
import { ResultStep } from './steps/ResultStep';
import { ReviewStep } from './steps/ReviewStep';
import { WhatStep } from './steps/WhatStep';
import { WhenStep } from './steps/WhenStep';
import { WhoStep } from './steps/WhoStep';
import {
  type NotifyProfile,
  type NotifyWizard,
  useNotifyWizard,
  type WizardOptions,
} from './useNotifyWizard';

interface Props {
  visible: boolean;
  onClose: () => void;
  isReschedule?: boolean;
  jobIds?: string[];
  previousDates?: Record<string, string>;
  clientsMode?: boolean;
}

/** Tells chosen clients of their visits, or sends them the user's own words, by text, by e-mail or both. */
export function NotifyClientsWizard(props: Props) {
  const { visible, onClose, isReschedule = false, previousDates, clientsMode = false } = props;
  useLanguage();
  const texts = useTextStyles();
  const opening = useOpening(visible && `${clientsMode} ${isReschedule}`);
  const jobIds = useSameValue(props.jobIds);
  const [lastProfile, setLastProfile] = useState<NotifyProfile>(() => ({
    zone: resolveBusinessTz(),
    businessName: '',
    savedTemplates: {},
  }));

  return (
    <Sheet
      visible={visible}
      title={t(clientsMode ? 'notify.titleClients' : 'notify.title')}
      closeButton
      keyboardAware
      scrollsItself
      onClose={onClose}
    >
      {isOperator() ? (
        <Text style={texts.body}>{t('phase6.groupOwnerOffice')}</Text>
      ) : (
        <Opening
          key={opening}
          {...{ clientsMode, isReschedule, jobIds, previousDates, lastProfile, onClose }}
          onProfile={setLastProfile}
        />
      )}
    </Sheet>
  );
}

/** A new number for each opening of the wizard, and for each change of its mode. */
function useOpening(mode: string | false): number {
  const [seen, setSeen] = useState({ mode, openings: 0 });
  if (seen.mode !== mode) setSeen({ mode, openings: seen.openings + (mode ? 1 : 0) });
  return seen.openings;
}

function Opening({ onClose, ...options }: WizardOptions & Pick<Props, 'onClose'>) {
  const wizard = useNotifyWizard(options);
  // Checked first: the lists reload after midnight, when the user may still have text messages to send.
  if (wizard.sent) return <ResultStep wizard={wizard} sent={wizard.sent} onDone={onClose} />;
  if (wizard.hasFailed) {
    return <LoadFailed message={t('phase6.loadFailed')} onRetry={() => void wizard.reload()} />;
  }
  if (!wizard.listed) return <Loading />;
  const { Step, nameKey } = STEPS[wizard.step];
  return (
    <>
      <StepLine wizard={wizard} name={t(nameKey)} />
      <Step wizard={wizard} />
    </>
  );
}

const STEPS = {
  who: { Step: WhoStep, nameKey: 'notify.stepWho' },
  what: { Step: WhatStep, nameKey: 'notify.stepWhat' },
  when: { Step: WhenStep, nameKey: 'notify.stepWhen' },
  how: { Step: HowStep, nameKey: 'notify.stepHow' },
  review: { Step: ReviewStep, nameKey: 'notify.stepReview' },
} as const;

function StepLine({ wizard: { step, steps, isBusy, goBack }, name }: { wizard: NotifyWizard; name: string }) {
  const texts = useTextStyles();
  const place = steps.indexOf(step) + 1;
  return (
    <View style={styles.line}>
      {place > 1 ? (
        <LinkButton
          icon="chevron-back"
          label={t('notify.back')}
          disabled={isBusy}
          onPress={goBack}
          style={styles.back}
        />
      ) : null}
      <Text style={[texts.hint, styles.place]}>
        {t('notify.stepCount', { current: place, total: steps.length })} · {name}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  back: { marginLeft: -Spacing.xs },
  place: { flex: 1 },
});
