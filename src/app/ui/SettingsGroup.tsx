import { Children, Fragment, type ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from './theme';
import { rowStyles } from './SettingRow';

interface Props {
  title?: string;
  /** Adds space around the children, and draws no lines between them. */
  padded?: boolean;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

/** Renders nothing without children. */
export function SettingsGroup({ title, padded, style, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const rows = useThemedStyles(rowStyles);
  const shown = Children.toArray(children).filter((child) => child !== '');
  if (!shown.length) return null;
  return (
    <View style={style}>
      {title ? (
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
      ) : null}
      <View style={[styles.box, padded && styles.padded]}>
        {padded
          ? shown
          : shown.map((child, place) => (
              <Fragment key={place}>
                {place ? <View style={rows.hairline} /> : null}
                {child}
              </Fragment>
            ))}
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      marginBottom: Spacing.xs,
      marginLeft: Spacing.xs,
      ...boldText(14),
      letterSpacing: 1,
      textTransform: 'uppercase',
      color: colors.textSecondary,
    },
    box: {
      overflow: 'hidden',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    padded: { gap: Spacing.sm, padding: 14 },
  });
