import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';
import { addressOf, contactsOf, kindName, matchLine, filledTexts, sourcesLine } from '../groupTexts';
import type { ImportGroup } from '../../../../supabase/functions/import-clients/wire';

interface Props {
  group: ImportGroup;
  expanded: boolean;
  onPress: () => void;
}

/** The client as read from the sources, with warnings. */
export function GroupHead({ group, expanded, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const match = matchLine(group);
  return (
    <Pressable role="button" aria-expanded={expanded} onPress={onPress} style={styles.head}>
      <View style={styles.row}>
        <Text numberOfLines={1} style={styles.name}>
          {group.name}
        </Text>
        <Text style={[styles.pill, styles[group.kind]]}>{kindName(group.kind)}</Text>
        <Icon name={expanded ? 'chevron-up' : 'chevron-down'} size={18} color={styles.line.color} />
      </View>
      {filledTexts([addressOf(group), contactsOf(group), sourcesLine(group)]).map((line, place) => (
        <Text key={place} numberOfLines={1} style={styles.line}>
          {line}
        </Text>
      ))}
      {group.check_merge ? <Caution icon="git-merge-outline" text={t('clients.importCheckMerge')} /> : null}
      {group.no_address ? (
        <Caution
          icon="warning-outline"
          text={t(addressOf(group) ? 'clients.importAddressNotFound' : 'clients.importNoAddress')}
        />
      ) : null}
      {match ? (
        <Text numberOfLines={2} style={[styles.line, styles.match]}>
          {match}
        </Text>
      ) : null}
    </Pressable>
  );
}

function Caution({ icon, text }: { icon: IconName; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.row, styles.caution]}>
      <Icon name={icon} size={16} color={styles.cautionText.color} />
      <Text style={[styles.line, styles.cautionText]}>{text}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    head: { minHeight: 48, padding: 12, paddingBottom: Spacing.sm },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    name: { flex: 1, paddingVertical: 2, ...boldText(18), color: colors.textPrimary },
    pill: {
      ...boldText(14),
      paddingHorizontal: 10,
      paddingVertical: 3,
      borderRadius: Radius.md,
      overflow: 'hidden',
    },
    new: toneColors(colors, 'success'),
    update: toneColors(colors, 'primary'),
    maybe: toneColors(colors, 'warning'),
    line: { fontSize: 14, lineHeight: 20, color: colors.textSecondary },
    match: { marginTop: Spacing.xs, fontWeight: '600', color: colors.textPrimary },
    caution: { marginTop: Spacing.xs },
    cautionText: { flex: 1, color: colors.warningText },
  });
