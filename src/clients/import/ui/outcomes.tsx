import { ActivityIndicator, ScrollView, StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { tally } from '../decisions';
import { filledTexts } from '../groupTexts';
import type { ImportResult, ImportState } from '../store';
import { FooterBar } from '@/app/ui/FooterBar';

// The phases in which the user waits, or reads the result.

export function ProcessingPhase({ state }: { state: ImportState }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <ScrollView role="status" contentContainerStyle={styles.middle}>
      <ActivityIndicator aria-hidden size="large" color={styles.text.color} style={styles.spinner} />
      <Text style={styles.text}>
        {state.isConfirming
          ? tPlural('clients.importingClients', tally(state).toWrite)
          : t('clients.importProcessingMsg')}
      </Text>
    </ScrollView>
  );
}

interface ConfirmedProps {
  result: ImportResult;
  isUndoing: boolean;
  onDone: () => void;
  onUndo: () => void;
}

export function ConfirmedPhase({ result, isUndoing, onDone, onUndo }: ConfirmedProps) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [title, ...lines] = summaryOf(result);
  return (
    <>
      <ScrollView role="status" contentContainerStyle={styles.middle}>
        {result.undoWarnings ? (
          <Icon name="alert-circle" size={72} color={colors.warningDark} />
        ) : (
          <Icon name="checkmark-circle" size={72} color={colors.success} />
        )}
        <Text style={styles.title}>{title}</Text>
        {lines.map((line) => (
          <Text key={line} style={styles.text}>
            {line}
          </Text>
        ))}
      </ScrollView>
      <FooterBar>
        <Button label={t('common.done')} onPress={onDone} />
        <Button
          variant="warning"
          icon="arrow-undo"
          label={t('clients.undoThisImport')}
          busy={isUndoing}
          onPress={onUndo}
          style={styles.undo}
        />
      </FooterBar>
    </>
  );
}

/** A title, and the lines below it. */
function summaryOf({ imported, updated, skipped, undoWarnings }: ImportResult): string[] {
  if (undoWarnings) return [t('clients.importUndoPartialNote')];
  return filledTexts([
    imported > 0 || updated === 0
      ? tPlural('clients.clientsImportedDone', imported)
      : tPlural('clients.clientsUpdatedDone', updated),
    imported > 0 && updated > 0 && t('clients.importUpdatedCount', { count: updated }),
    skipped > 0 && t('clients.importSkippedCount', { count: skipped }),
  ]);
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    middle: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      padding: Spacing.xl,
    },
    undo: { marginTop: Spacing.md }, // keeps the button away from Done, as it undoes without asking
    spinner: { marginBottom: Spacing.sm },
    title: { ...boldText(26), textAlign: 'center', color: colors.textPrimary },
    text: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
  });
