import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { t } from '@/i18n/messages';
import type { IconName } from './Icon';
import { IconButton } from './IconButton';
import { LinkButton } from './LinkButton';
import { textStyles } from './textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from './theme';

export interface ModalHeaderProps {
  title?: string;
  subtitle?: string | null;
  /** Called by the button on the left. Without it there is no button. */
  onBack?: () => void;
  /**
   * The label of the button on the left: "Cancel" if leaving drops what the user has typed, otherwise for example
   * "Back". Without a label, the button shows a cross.
   */
  backLabel?: string;
  /** Shown in place of the label. */
  backIcon?: IconName;
  isBackDisabled?: boolean;
  /** On the right of the title. */
  action?: ReactNode;
}

export function ModalHeader({ title, subtitle, action, ...back }: ModalHeaderProps) {
  const { onBack, backLabel, backIcon, isBackDisabled } = back;
  const styles = useThemedStyles(makeStyles);
  const isInWords = backLabel && !backIcon;
  return (
    <View style={styles.header}>
      <View style={styles.side}>
        <View style={styles.room} />
        {!onBack ? null : isInWords ? (
          <LinkButton label={backLabel} disabled={isBackDisabled} onPress={onBack} />
        ) : (
          <IconButton
            icon={backIcon ?? 'close'}
            size={26}
            label={backLabel ?? t('common.close')}
            disabled={isBackDisabled}
            onPress={onBack}
            style={styles.icon}
          />
        )}
      </View>
      <View style={styles.titles}>
        {title ? (
          <Text role="heading" numberOfLines={2} style={styles.title}>
            {title}
          </Text>
        ) : null}
        {subtitle ? (
          <Text numberOfLines={2} style={styles.subtitle}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      <View style={[styles.side, styles.end]}>
        <View style={styles.room} />
        {action}
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.xs,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    // An icon has empty space around it.
    icon: { marginLeft: Spacing.xs - Spacing.md },
    // Both sides are equally wide, so that the title stands in the middle, unless one side has a long label.
    side: { flexGrow: 1, alignItems: 'flex-start' },
    room: { width: 48 },
    end: { alignItems: 'flex-end' },
    // The padding shows only above and below titles of two lines.
    titles: { flexShrink: 1, paddingVertical: Spacing.xs },
    title: { ...textStyles(colors).title, textAlign: 'center' },
    subtitle: { ...textStyles(colors).hint, textAlign: 'center' },
  });
