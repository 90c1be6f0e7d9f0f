import { useSyncExternalStore } from 'react';
import { ActivityIndicator, Text } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { RetryRow } from '@/app/ui/RetryRow';
import { Sheet } from '@/app/ui/Sheet';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { canUseCachedSingle } from '../notify/emailRules';
import { useServerSmsStatus } from '../serverSms';
import { loadComposerData } from './load';
import { goToStep } from './moves';
import { EmailSendStep } from './steps/EmailSendStep';
import { ResultStep } from './steps/ResultStep';
import { TextSendStep } from './steps/TextSendStep';
import { WhatStep } from './steps/WhatStep';
import { WhoStep } from './steps/WhoStep';
import { type ComposerOptions, type ComposerStore, STEP, type StepProps } from './types';
import { ContactSheet } from './ui/ContactSheet';
import { useOpening } from './useOpening';
import { runDateLabel } from './words';

interface Shown {
  visible: boolean;
  onClose: () => void;
  /** Called after a missing phone or e-mail was added here. */
  onContactSaved?: () => void;
}

/** A text or an e-mail to one client or to many, in three steps: who, what, send. */
export function MessageComposer({ visible, onClose, onContactSaved, ...options }: Shown & ComposerOptions) {
  const store = useOpening(visible, options);
  return store ? (
    <Sheets store={store} visible={visible} onClose={onClose} onContactSaved={onContactSaved} />
  ) : null;
}

function Sheets({ store, visible, onClose, onContactSaved }: Shown & { store: ComposerStore }) {
  useLanguage();
  const texts = useTextStyles();
  const draft = useSyncExternalStore(store.subscribe, store.get);
  const { load, editor, isCrew, options } = draft;
  const isEditing = !!editor && editor.status !== 'closed';
  const isBarred = isCrew && !options.clientId;
  const isUsable = load === 'loaded' || canUseCachedSingle(options.clientId, options.knownContact);
  const failed = { message: t('phase6.loadFailed'), onRetry: () => void loadComposerData(store) };

  return (
    <>
      <Sheet
        visible={visible && !isEditing}
        title={
          options.targetDate ? t('phaseB2.notifyDate', { date: runDateLabel(draft) }) : t('phase6.title')
        }
        closeButton
        keyboardAware
        scrollsItself
        onClose={onClose}
      >
        {/* The key lets each step begin at its top. */}
        <SheetContent key={draft.step}>
          {load === 'loading' ? (
            <ActivityIndicator aria-label={t('common.loading')} color={texts.hint.color} />
          ) : null}
          {isBarred ? <Text style={texts.body}>{t('phase6.groupOwnerOffice')}</Text> : null}
          {load !== 'failed' ? null : isUsable ? <RetryRow {...failed} /> : <LoadFailed {...failed} />}
          {isUsable && !isBarred ? <Steps store={store} draft={draft} onClose={onClose} /> : null}
        </SheetContent>
      </Sheet>
      <ContactSheet store={store} draft={draft} visible={visible && isEditing} onSaved={onContactSaved} />
    </>
  );
}

const STEP_LABELS = [
  [STEP.who, 'phase6.who'],
  [STEP.what, 'phase6.what'],
  [STEP.send, 'phase6.send'],
] as const;

function Steps({ onClose, ...props }: StepProps & Pick<Shown, 'onClose'>) {
  const { store, draft } = props;
  const { step, furthestStep, channel } = draft;
  // Requested early, so that the status is mostly there when the user reaches the last step.
  const status = useServerSmsStatus(channel === 'text');

  if (draft.result) return <ResultStep draft={draft} result={draft.result} onDone={onClose} />;
  return (
    <>
      <ChipRow>
        {STEP_LABELS.map(([each, label]) => (
          <Chip
            key={each}
            fills
            label={t(label)}
            selected={each === step}
            disabled={each > furthestStep}
            onPress={() => goToStep(store, each)}
          />
        ))}
      </ChipRow>
      {step === STEP.who ? <WhoStep {...props} /> : null}
      {step === STEP.what ? <WhatStep {...props} /> : null}
      {step === STEP.send && channel === 'text' ? <TextSendStep {...props} status={status} /> : null}
      {step === STEP.send && channel === 'email' ? <EmailSendStep {...props} /> : null}
    </>
  );
}
