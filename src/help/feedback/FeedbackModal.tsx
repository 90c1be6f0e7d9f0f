import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { Icon, type IconName } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { type ThemePalette, Spacing, useTheme } from '@/app/ui/theme';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useBusy } from '@/app/ui/useOneAtATime';
import { toastError, toastSuccess } from '@/core/dialogs';
import { pause } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { type FeedbackType, sendFeedback } from './sendFeedback';

interface Look {
  title: TextKey;
  placeholder: TextKey;
  icon: IconName;
  color: keyof ThemePalette;
}

const LOOKS: Record<FeedbackType, Look> = {
  bug: {
    title: 'settings.feedbackBugTitle',
    placeholder: 'settings.feedbackBugPlaceholder',
    icon: 'bug-outline',
    color: 'danger',
  },
  feature: {
    title: 'settings.feedbackFeatureTitle',
    placeholder: 'settings.feedbackFeaturePlaceholder',
    icon: 'bulb-outline',
    color: 'warning',
  },
  support: {
    title: 'settings.feedbackSupportTitle',
    placeholder: 'settings.feedbackSupportPlaceholder',
    icon: 'mail-outline',
    color: 'primary',
  },
};

/** The form fades out in this time. On Android, it would hide the toast until then. */
const FADE_MS = 300;

interface Props {
  visible: boolean;
  type: FeedbackType;
  /** Called when the member closes the form, and after sending. */
  onClose: () => void;
}

/** Takes a report, an idea or a question for our team. */
export function FeedbackModal({ visible, type, onClose }: Props) {
  const colors = useTheme();
  // The form keeps its type while it fades out.
  const [shown, setShown] = useState(type);
  if (visible && type !== shown) setShown(type);
  const { title, icon, color } = LOOKS[shown];
  return (
    <Sheet
      keyboardAware
      closeButton
      animationType="fade"
      visible={visible}
      icon={<Icon name={icon} size={24} color={colors[color]} />}
      title={t(title)}
      onClose={onClose}
    >
      {/* A hidden sheet unmounts its content, so the form is empty each time it opens. */}
      <Form type={shown} onSent={onClose} />
    </Sheet>
  );
}

function Form({ type, onSent }: { type: FeedbackType; onSent: () => void }) {
  const { title, placeholder } = LOOKS[type];
  const [text, setText] = useState('');
  const [failure, setFailure] = useState('');
  const [isSending, whileSending] = useBusy();
  const message = text.trim();
  // The member can close the form while it sends, and open the next one.
  const isOpen = useIsMounted();

  const send = () =>
    whileSending(async () => {
      setFailure('');
      try {
        await sendFeedback(type, t(title), message);
      } catch {
        const failed = t('settings.feedbackSendFailed');
        return isOpen.current ? setFailure(failed) : toastError(failed);
      }
      if (isOpen.current) onSent();
      void pause(FADE_MS).then(() => toastSuccess(t('settings.feedbackSent')));
    });

  return (
    <>
      <Field autoFocus lines={5} label={t(placeholder)} value={text} onChangeText={setText} />
      <InlineError variant="banner" message={failure} />
      <Button
        label={t('settings.sendFeedbackButton')}
        disabled={!message}
        busy={isSending}
        onPress={send}
        style={styles.send}
      />
    </>
  );
}

const styles = StyleSheet.create({ send: { marginTop: Spacing.md } });
