import { useState } from 'react';
import { Keyboard, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { FieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import type { NoteTexts } from './useNotes';

interface Props {
  /** Why the notes could not be read or changed. */
  failure: string;
  /** Returns whether the note is stored. If it isn't, the form keeps its texts. */
  onSave: (texts: NoteTexts) => Promise<boolean>;
}

const EMPTY: NoteTexts = { name: '', address: '', details: '' };

export function NoteForm({ failure, onSave }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const [texts, setTexts] = useState(EMPTY);
  const [isNameMissing, setIsNameMissing] = useState(false);
  const [isSaving, whileSaving] = useBusy();

  async function save(): Promise<void> {
    if (!texts.name.trim()) return setIsNameMissing(true);
    await whileSaving(async () => {
      if (!(await onSave(texts))) return;
      setTexts(EMPTY);
      Keyboard.dismiss();
    });
  }

  const change = (field: keyof NoteTexts) => (text: string) => {
    setTexts((before) => ({ ...before, [field]: text }));
    if (field === 'name') setIsNameMissing(false);
  };

  return (
    <View style={styles.form}>
      <InlineError variant="banner" message={failure} />
      <FieldScrollView
        contentContainerStyle={[styles.fields, { paddingBottom: Math.max(bottom, Spacing.md) }]}
      >
        <View>
          <Field
            label={t('bush.namePhonePlaceholder')}
            autoCapitalize="words"
            isWrong={isNameMissing}
            value={texts.name}
            onChangeText={change('name')}
          />
          <InlineError message={isNameMissing ? t('bush.enterName') : null} />
        </View>
        <Field
          label={t('bush.addressAreaPlaceholder')}
          autoCapitalize="words"
          value={texts.address}
          onChangeText={change('address')}
        />
        <View style={styles.last}>
          <View style={styles.details}>
            <Field
              label={t('bush.jobDetailsPlaceholder')}
              autoCorrect
              returnKeyType="done"
              value={texts.details}
              onChangeText={change('details')}
              onSubmitEditing={save}
            />
          </View>
          <Button label={t('common.save')} busy={isSaving} onPress={save} style={styles.save} />
        </View>
      </FieldScrollView>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // On small phones, the keyboard leaves too little room for all fields.
    form: { flexShrink: 1, borderTopWidth: 1, borderTopColor: colors.border, backgroundColor: colors.bgCard },
    fields: { gap: Spacing.sm, padding: Spacing.md },
    last: { flexDirection: 'row', gap: Spacing.sm },
    details: { flex: 1 },
    save: { minWidth: 96 },
  });
