import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import type { PlacePrediction } from '../places';

export function PlaceRow({ place, onPress }: { place: PlacePrediction; onPress: () => void }) {
  const styles = useThemedStyles(makeStyles);
  const { main_text, secondary_text } = place.structured_formatting ?? {};
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Icon name="location-outline" size={22} color={styles.area.color} />
      <View style={styles.texts}>
        <Text style={styles.street}>{main_text || place.description}</Text>
        {secondary_text ? <Text style={styles.area}>{secondary_text}</Text> : null}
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
