import type { ReactNode } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { LONGEST_TEXT } from '@/app/ui/Field';
import { Section } from '@/app/ui/Section';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  visitNote: string;
  onVisitNoteChange: (note: string) => void;
  /** The note for all of the client's visits. Null hides it. */
  clientNote: string | null;
  /** Missing if the note is read-only. */
  onClientNoteChange?: (note: string) => void;
  clientFirstName?: string;
}

export function JobNotesFields(props: Props) {
  const { visitNote, onVisitNoteChange, clientNote, onClientNoteChange, clientFirstName: name } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  return (
    <Section title={t('jobCard.notesLabel')}>
      <NoteBox
        tone="warning"
        title={t('jobCard.thisVisit')}
        placeholder={t('jobCard.thisVisitPlaceholder')}
        note={visitNote}
        onChange={onVisitNoteChange}
      >
        <Text style={styles.hint}>{t('jobCard.jobNotePlaceholder')}</Text>
      </NoteBox>
      {clientNote !== null && (onClientNoteChange || clientNote.trim()) ? (
        <NoteBox
          tone="primary"
          title={t('jobCard.everyVisit')}
          placeholder={t('jobCard.everyVisitPlaceholder')}
          note={clientNote}
          onChange={onClientNoteChange}
        >
          <Text style={styles.hint}>
            {name ? t('jobCard.everyVisitHintNamed', { name }) : t('jobCard.everyVisitHint')}
          </Text>
        </NoteBox>
      ) : null}
    </Section>
  );
}

interface BoxProps {
  tone: Tone;
  title: string;
  placeholder: string;
  note: string;
  onChange?: (note: string) => void;
  children?: ReactNode;
}

function NoteBox({ tone, title, placeholder, note, onChange, children }: BoxProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { color, backgroundColor } = toneColors(colors, tone);
  return (
    <View style={[styles.box, { backgroundColor }]}>
      <Text style={[styles.title, { color }]}>{title}</Text>
      {onChange ? (
        <TextInput
          aria-label={title}
          placeholder={placeholder}
          placeholderTextColor={colors.textSecondary}
          multiline
          value={note}
          maxLength={Math.max(LONGEST_TEXT, note.length)}
          onChangeText={onChange}
          style={[styles.text, styles.field]}
        />
      ) : (
        <Text style={styles.text}>{note}</Text>
      )}
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { gap: Spacing.xs, padding: Spacing.md, borderRadius: Radius.md },
    title: boldText(14),
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    field: { minHeight: 66, padding: 0, textAlignVertical: 'top' }, // Android pads texts by itself
    hint: textStyles(colors).hint,
  });
