import { useContext, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { sheetColumn } from '@/app/ui/column';
import { Field } from '@/app/ui/Field';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { LinkButton } from '@/app/ui/LinkButton';
import { useNotifyChoicesClosed } from '@/app/ui/TapGuard';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';

interface Props {
  visible: boolean;
  initialValue: string;
  /** Called even if the text hasn't changed. `before` is the text from when the user began to edit. */
  onSave: (text: string, before: string) => void;
  onClose: () => void;
  clientName?: string | null;
}

/** Asks for a job's note. A tap outside doesn't close this sheet, as the text would be lost. */
export function NoteInputModal({ visible, initialValue, onSave, onClose, clientName }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  const [form, setForm] = useState({ visible, before: initialValue, text: initialValue });
  // A colleague's note that is loaded meanwhile must not take away what the user has typed.
  const isOutdated = form.before !== initialValue && form.text === form.before;
  if (form.visible !== visible || isOutdated) {
    setForm({ visible, before: initialValue, text: visible ? initialValue : form.text });
  }
  useNotifyChoicesClosed(visible);
  const title = clientName
    ? t('jobCard.jobNoteTitleWithClient', { name: clientName })
    : t('jobCard.jobNoteTitle');

  function save(): void {
    onSave(form.text, form.before);
    onClose();
  }

  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="slide"
      aria-label={title}
      onRequestClose={onClose}
    >
      <KeyboardSafeView style={styles.backdrop}>
        <View style={[styles.sheet, { paddingBottom: Math.max(bottomInset, Spacing.md) }]}>
          <View style={styles.header}>
            <Text role="heading" numberOfLines={2} style={styles.title}>
              {title}
            </Text>
            <LinkButton label={t('common.cancel')} onPress={onClose} />
          </View>
          <Field
            autoFocus
            autoCorrect
            lines={4}
            label={t('jobCard.jobNoteTitle')}
            placeholder={t('jobCard.jobNotePlaceholder')}
            value={form.text}
            onChangeText={(text) => setForm({ ...form, text })}
            maxHeight={LONGEST_FIELD}
          />
          <Button label={t('common.save').toUpperCase()} onPress={save} style={styles.save} />
        </View>
      </KeyboardSafeView>
    </ModalLayer>
  );
}

/** A longer note scrolls, so that the sheet fits above the keyboard. */
const LONGEST_FIELD = 200;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: { justifyContent: 'flex-end', backgroundColor: 'rgba(0, 0, 0, 0.4)' },
    sheet: {
      ...sheetColumn,
      gap: Spacing.sm,
      padding: Spacing.md,
      borderTopLeftRadius: Radius.xl,
      borderTopRightRadius: Radius.xl,
      backgroundColor: colors.bgCard,
    },
    header: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    title: { flex: 1, ...boldText(18), color: colors.textPrimary },
    save: { marginTop: Spacing.sm },
  });
