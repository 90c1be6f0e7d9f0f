import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, cardStyle, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { Capability, FeatureStatus } from './capabilities';
import { StatusBadge } from './StatusBadge';

interface Props {
  capability: Capability;
  status: FeatureStatus;
  onPress?: () => void;
}

export function CapabilityCard({ capability, status, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { name, tagline, bullets, englishBullet, action } = capability;
  const points = [...bullets.map((key) => t(key)), ...(englishBullet ? [englishBullet] : [])];
  const content = (
    <>
      <View style={styles.head}>
        <Text style={styles.name}>{t(name)}</Text>
        <StatusBadge status={status} />
      </View>
      <Text style={styles.tagline}>{t(tagline)}</Text>
      {points.map((point) => (
        <View key={point} style={styles.point}>
          <Icon name="checkmark" size={16} color={styles.action.color} />
          <Text style={styles.pointText}>{point}</Text>
        </View>
      ))}
      {status === 'setup' && action ? (
        <View style={styles.foot}>
          <Text style={styles.action}>{t(action)}</Text>
          <Icon name="arrow-forward" size={18} color={styles.action.color} />
        </View>
      ) : null}
    </>
  );
  if (!onPress)
    return <View style={[styles.card, status === 'coming_soon' && styles.dimmed]}>{content}</View>;
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.card, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: cardStyle(colors),
    dimmed: { opacity: 0.6 },
    pressed: { opacity: 0.8 },
    head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    name: { ...textStyles(colors).title, flex: 1 },
    tagline: textStyles(colors).quiet,
    point: { flexDirection: 'row', gap: Spacing.sm },
    pointText: { flex: 1, fontSize: 15, lineHeight: 20, color: colors.textPrimary },
    foot: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    action: { ...boldText(16), color: colors.primary },
  });
