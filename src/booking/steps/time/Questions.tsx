import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { AgreedTimeClash, SeriesGuard } from './types';

// What must be answered before the visit can be booked.

export function AgreedTimeBox(props: AgreedTimeClash & { disabled?: boolean }) {
  const { clientName: name, agreedLabel: agreed, slotLabel: slot } = props;
  if (!slot) return <Question text={t('quickAdd.agreedTimeTakenNoSlot', { name, agreed })} />;
  return (
    <Question text={t('quickAdd.agreedTimeTaken', { name, agreed, slot })}>
      <Answer
        label={t('quickAdd.useSlotTime', { time: slot })}
        selected={props.acknowledged}
        disabled={props.disabled}
        onPress={props.onAcknowledge}
      />
    </Question>
  );
}

interface SeriesBoxProps extends SeriesGuard {
  disabled?: boolean;
  /** If true, another series can't be added until the check for an existing one has succeeded. */
  needsCheck?: boolean;
}

export function SeriesBox(props: SeriesBoxProps) {
  const { state, notice, choice, allowMove = true, moveEffect, disabled } = props;
  const styles = useThemedStyles(makeStyles);

  if (state === 'loading') {
    return (
      <View style={styles.checking}>
        <ActivityIndicator color={styles.note.color} />
        <Text style={styles.note}>{t('quickAdd.checkingSeries')}</Text>
      </View>
    );
  }
  const addAnother = (
    <Answer
      label={t('quickAdd.addAnotherSeries')}
      selected={choice === 'add'}
      disabled={disabled}
      onPress={props.onAdd}
    />
  );
  if (state === 'unknown') {
    return (
      <Question text={t('quickAdd.seriesCheckUnavailable')}>
        <Answer label={t('common.retry')} icon="refresh" disabled={disabled} onPress={props.onRetry} />
        {props.needsCheck ? null : addAnother}
      </Question>
    );
  }
  if (!notice) return null;
  return (
    <Question text={notice}>
      {allowMove && props.onMove ? (
        <Answer
          label={t('quickAdd.moveThatSeries')}
          selected={choice === 'move'}
          disabled={disabled}
          onPress={props.onMove}
        />
      ) : null}
      {choice === 'move' && moveEffect ? <Text style={styles.note}>{moveEffect}</Text> : null}
      {addAnother}
      <Answer
        label={t('quickAdd.keepExistingSeries')}
        icon="close"
        disabled={disabled}
        onPress={props.onKeep}
      />
    </Question>
  );
}

function Question({ text, children }: { text: string; children?: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.question}>
      <Text role="alert" style={styles.text}>
        {text}
      </Text>
      {children}
    </View>
  );
}

interface AnswerProps {
  label: string;
  /** For an answer that takes effect with Confirm. */
  selected?: boolean;
  /** For an answer that takes effect at once. */
  icon?: IconName;
  disabled?: boolean;
  onPress: () => void;
}

function Answer({ label, selected, icon, disabled, onPress }: AnswerProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      {...(selected === undefined ? null : chosenState(selected))}
      disabled={disabled}
      onPress={() => onPress()}
      style={({ pressed }) => [
        styles.answer,
        selected && styles.selected,
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      <Icon
        name={icon ?? (selected ? 'checkmark-circle' : 'ellipse-outline')}
        size={22}
        color={styles.label.color}
      />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    question: {
      gap: 6,
      paddingHorizontal: Spacing.md,
      paddingVertical: 12,
      backgroundColor: colors.warningBg,
    },
    text: { marginBottom: 2, fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.warningText },
    note: textStyles(colors).hint,
    checking: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: 12,
      backgroundColor: colors.bgTertiary,
    },
    answer: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 12,
      paddingVertical: Spacing.xs,
      borderWidth: 2,
      borderColor: colors.bgCard,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    selected: { borderColor: colors.textPrimary },
    dimmed: { opacity: 0.5 },
    label: { flex: 1, ...boldText(16), color: colors.textPrimary },
  });
