import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import type { SetupChecklistItem } from '@/app/firstRun/setupItems';

interface Props {
  item: SetupChecklistItem;
  onFollow: () => void;
  onHide: () => void;
}

export function SetupItemCard({ item, onFollow, onHide }: Props) {
  const styles = useThemedStyles(makeStyles);
  const isUrgent = item.severity === 'urgent';
  const { color, backgroundColor } = toneColors(useTheme(), isUrgent ? 'danger' : 'warning');
  return (
    <View style={[styles.card, { backgroundColor }]}>
      <View style={styles.heading}>
        <Icon name={isUrgent ? 'alert-circle' : 'information-circle'} size={24} color={color} />
        <Text role="heading" style={[styles.title, { color }]}>
          {item.title}
        </Text>
      </View>
      <Text style={styles.text}>{item.subtitle}</Text>
      <Button
        label={item.ctaLabel}
        icon={item.action.type === 'url' ? 'open-outline' : 'arrow-forward'}
        onPress={onFollow}
      />
      {item.dismissable ? <LinkButton label={t('home.setupChecklistHideDays')} onPress={onHide} /> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { gap: Spacing.sm, padding: Spacing.md, borderRadius: Radius.lg },
    heading: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    title: { ...boldText(18), flex: 1 },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
  });
