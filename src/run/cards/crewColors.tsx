import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { shortMemberName } from '@/i18n/names';
import { leastBy } from '@/scheduling/leastBy';
import { channelsOf, luminanceOf } from '@/app/ui/luminance';

// Members' colours are "#rrggbb". A stored one may be written differently, or be no colour at all.

/** In the order in which new members get them. */
export const CREW_COLORS = [
  '#378add',
  '#1d9e75',
  '#d85a30',
  '#7f77dd',
  '#d4537e',
  '#ba7517',
  '#639922',
  '#5f5e5a',
] as const;

export const CREW_COLOR_FALLBACK = '#9a9892';

export const normalizeHex = (stored?: string | null): string | null =>
  /^#[\da-f]{6}$/.exec(stored?.trim().toLowerCase() ?? '')?.[0] ?? null;

/** The colour that the fewest members have. */
export function pickNextCrewColor(used: readonly (string | null)[]): string {
  const taken = used.map(normalizeHex);
  return leastBy(CREW_COLORS, (color) => taken.filter((other) => other === color).length);
}

/** Darkens the colour until a white icon on it is legible. */
export function ensureLegibleColor(color: string | null): string {
  const hex = normalizeHex(color);
  if (!hex) return CREW_COLORS[7];
  const chosen = channelsOf(hex);
  let shown = chosen;
  for (let share = 0.85; luminanceOf(shown) > 0.4; share *= 0.85) {
    shown = chosen.map((channel) => Math.round(channel * share));
  }
  return `#${shown.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

interface ColorOwner {
  name?: string | null;
  color?: string | null;
}

/** The name of the member whose colour is hard to tell from this one, or null. */
export function findNearbyColorOwner(
  color: string,
  members: readonly ColorOwner[],
  threshold = 48,
): string | null {
  const distances = members.map((member) => distanceBetween(color, member.color));
  const nearest = Math.min(...distances);
  if (!(nearest < threshold)) return null;
  return shortMemberName(members[distances.indexOf(nearest)]?.name) || t('team.anotherMember');
}

function distanceBetween(...colors: [string, string | null | undefined]): number {
  const [one, other] = colors.map(normalizeHex);
  if (!one || !other) return Infinity;
  const others = channelsOf(other);
  return Math.hypot(...channelsOf(one).map((channel, i) => channel - others[i]!));
}

export interface CrewPerson {
  /** As stored. */
  color: string | null;
  name: string;
}

interface StackProps {
  people?: readonly CrewPerson[] | null;
  /** The width of a circle. */
  size?: number;
  /** How many circles to show; the others are counted. */
  max?: number;
  ringColor?: string;
}

export function CrewAvatarStack({ people, size = 28, max = 4, ringColor = Colors.white }: StackProps) {
  const styles = useThemedStyles(makeStyles);
  if (!people?.length) return null;
  const hidden = people.length - max;
  const ring = { height: size, borderRadius: size / 2, borderColor: ringColor };
  const overlap = { marginLeft: -Math.round(size * 0.32) };
  return (
    <View role="img" aria-label={people.map(({ name }) => name).join(', ')} style={styles.stack}>
      {people.slice(0, max).map(({ color }, i) => {
        const backgroundColor = normalizeHex(color) ?? CREW_COLOR_FALLBACK;
        return (
          <View key={i} style={[styles.circle, ring, i > 0 && overlap, { width: size, backgroundColor }]}>
            <Icon name="person" size={Math.round((size - 4) * 0.62)} color={Colors.white} />
          </View>
        );
      })}
      {hidden > 0 ? (
        <View style={[styles.circle, ring, overlap, styles.more]}>
          <Text style={[styles.moreText, boldText(Math.round(size * 0.42))]}>+{hidden}</Text>
        </View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    stack: { flexDirection: 'row', alignSelf: 'flex-start', marginTop: 4 },
    circle: { alignItems: 'center', justifyContent: 'center', borderWidth: 2 },
    more: { minWidth: 20, paddingHorizontal: 4, backgroundColor: colors.bgSecondary },
    moreText: { color: colors.textSecondary },
  });
