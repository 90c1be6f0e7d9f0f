import { StyleSheet, Text, View } from 'react-native';
import { Path, Rect, Svg } from '@/platform/svg';
import { LOGO_CORNER, LOGO_MARK } from './logoMark';
import { boldText, useTheme } from './theme';

interface Props {
  size?: number;
  /** Leaves out the name. */
  markOnly?: boolean;
}

export function Logo({ size = 26, markOnly }: Props) {
  const colors = useTheme();
  return (
    <View {...(markOnly ? { 'aria-hidden': true } : NAMED)} style={styles.logo}>
      <Svg width={size} height={size} viewBox="0 0 32 32">
        <Rect width={32} height={32} rx={LOGO_CORNER} fill={colors.successStrong} />
        <Path d={LOGO_MARK} fill={colors.white} />
      </Svg>
      {markOnly ? null : (
        <Text style={[boldText(Math.round(size * 0.9)), { color: colors.textPrimary }]}>Tavrel</Text>
      )}
    </View>
  );
}

const NAMED = { role: 'img', 'aria-label': 'Tavrel', accessible: true } as const;

const styles = StyleSheet.create({ logo: { flexDirection: 'row', alignItems: 'center', gap: 8 } });
