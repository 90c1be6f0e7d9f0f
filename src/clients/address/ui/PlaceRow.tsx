import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';

interface Props {
  icon?: IconName;
  title: string;
  detail?: string;
  onPress: () => void;
}

export function PlaceRow({ icon = 'location-outline', title, detail, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name={icon} size={22} color={styles.area.color} />
      <View style={styles.texts}>
        <Text style={styles.street}>{title}</Text>
        {detail ? <Text style={styles.area}>{detail}</Text> : null}
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', alignItems: 'center', gap: 9, paddingLeft: 29, paddingRight: Spacing.md },
    pressed: { backgroundColor: colors.bgTertiary },
    texts: {
      flex: 1,
      minHeight: 64,
      justifyContent: 'center',
      paddingVertical: 12,
      borderBottomWidth: 1,
      borderColor: colors.border,
    },
    street: { ...boldText(17), color: colors.textPrimary },
    area: textStyles(colors).hint,
  });
