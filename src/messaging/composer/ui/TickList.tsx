/*
 * Draws a list of checkboxes whose ticks belong to the caller. A press on a row or on the link at
 * the top goes through `tick`, which builds a new set and passes it to `onChange`. The list looks
 * different only once the caller hands that set back as `ticked`.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { t } from '@/i18n/messages';

interface Row {
  id: string;
  title: string;
  detail?: string;
  /** Why the row is greyed out. */
  pill?: string;
}

interface Props {
  rows: Row[];
  /** Ids that aren't among the rows stay ticked. */
  ticked: ReadonlySet<string>;
  /**
   * Gets the complete new set, including ids that aren't among the rows, so the caller can store
   * it as it is.
   */
  onChange: (ticked: Set<string>) => void;
}

/** Rows to tick, under a link that ticks or unticks them all. */
export function TickList({ rows, ticked, onChange }: Props) {
  const { primary, textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  // An empty list would count as fully ticked, since `every` is true for no rows, so it is left
  // out together with its link.
  if (!rows.length) return null;
  const areAllTicked = rows.every(({ id }) => ticked.has(id));

  function tick(changed: Row[], isTicked: boolean): void {
    // A copy, because the caller's set is read-only and part of its state. If a and x are ticked
    // and the rows are a and b, the link first gives a, x and b; pressed again, it gives x alone,
    // which isn't among the rows.
    const next = new Set(ticked);
    for (const { id } of changed) {
      if (isTicked) next.add(id);
      else next.delete(id);
    }
    onChange(next);
  }

  return (
    <View>
      <LinkButton
        label={t(areAllTicked ? 'phaseB2.deselectAll' : 'phaseB2.selectAll')}
        onPress={() => tick(rows, !areAllTicked)}
      />
      {rows.map((row) => {
        const isTicked = ticked.has(row.id);
        // The whole row is one checkbox for screen readers. Its label joins the title, detail and
        // pill, and leaves out those that are missing. A pill greys the title but doesn't disable
        // the press.
        return (
          <Pressable
            key={row.id}
            role="checkbox"
            aria-checked={isTicked}
            aria-label={[row.title, row.detail, row.pill].filter(Boolean).join(', ')}
            onPress={() => tick([row], !isTicked)}
            style={styles.row}
          >
            <Icon
              name={isTicked ? 'checkbox' : 'square-outline'}
              size={26}
              color={isTicked ? primary : textSecondary}
            />
            <View style={styles.words}>
              <Text style={[styles.title, !!row.pill && { color: textSecondary }]}>{row.title}</Text>
              {row.detail ? <Text style={styles.detail}>{row.detail}</Text> : null}
            </View>
            {row.pill ? <Text style={styles.pill}>{row.pill}</Text> : null}
          </Pressable>
        );
      })}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingVertical: Spacing.xs,
    },
    words: { flex: 1 },
    title: textStyles(colors).label,
    detail: textStyles(colors).hint,
    pill: {
      ...boldText(13),
      ...toneColors(colors, 'warning'),
      paddingHorizontal: Spacing.sm,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.md,
      overflow: 'hidden',
    },
  });
