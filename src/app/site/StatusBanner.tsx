import { StyleSheet, Text } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { Standing } from '../../../supabase/functions/_shared/documents/wire';

export function StatusBanner({ standing }: { standing: Standing }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Text role="status" style={[styles.banner, styles[standing.tone]]}>
      {standing.text}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: { ...textStyles(colors).label, padding: Spacing.md, borderRadius: Radius.md },
    good: { backgroundColor: colors.successBg },
    plain: { backgroundColor: colors.infoBg },
    warning: { backgroundColor: colors.warningBg, color: colors.warningText },
  });
