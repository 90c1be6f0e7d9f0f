/*
 * Shows the form for a client's missing phone or e-mail. The input and its status live in
 * `draft.editor`, and typing, saving and closing go through the functions of `contact`, so the
 * sheet only mirrors that state.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { changeEditor, closeEditor, saveContact } from '../contact';
import type { StepProps } from '../types';
import { contactKind, nameOf } from '../words';

interface Props extends StepProps {
  visible: boolean;
  /**
   * Handed to `saveContact` and not called here.
   */
  onSaved?: () => void;
}

/** Replaces the composer's sheet while the user adds a client's phone or e-mail. */
export function ContactSheet({ store, draft, visible, onSaved }: Props) {
  const { editor, channel } = draft;
  // Without an editor there is no client to name, so nothing is drawn even if `visible` is true.
  // With one, the sheet stays mounted when `visible` turns false and keeps its title and input.
  if (!editor) return null;
  // The channel decides which contact is asked for: an e-mail address for 'email', otherwise a
  // phone number. The label, title and keyboard follow from it.
  const kind = contactKind(draft);
  return (
    <Sheet
      visible={visible}
      title={t('phase6.addContact', { kind, name: nameOf(editor.client) })}
      closeButton
      keyboardAware
      onClose={() => void closeEditor(store)}
    >
      <View style={styles.body}>
        <Field
          label={kind}
          autoFocus
          autoCapitalize="none"
          inputMode={channel === 'email' ? 'email' : 'tel'}
          value={editor.input}
          isWrong={editor.status === 'failed'}
          onChangeText={(input) => changeEditor(store, { input })}
        />
        <InlineError message={editor.status === 'failed' ? t('phase6.contactSaveFailed') : null} />
        <Button
          label={t('common.save')}
          busy={editor.status === 'saving'}
          onPress={() => void saveContact(store, onSaved)}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.md } });
