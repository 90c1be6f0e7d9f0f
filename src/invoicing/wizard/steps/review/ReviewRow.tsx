/*
 * Draws one setting as a header with title, subtitle and action, and its editor below while the
 * row is open. The parent decides which row is open; the row only reports taps. Scrolling takes
 * two steps: a tap notes that the row is about to open, and the next layout, when the row has its
 * new height, calls `onOpened` with the row's view.
 */
import { type ReactNode, useRef } from 'react';
import { Pressable, StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

export interface RowState {
  isOpen: boolean;
  onToggle: () => void;
  /** Scrolls to the row. Called when a tap has opened the row, and at the start if it must be read. */
  onOpened: (row: ViewInstance | null) => void;
}

interface Props extends RowState {
  icon: IconName;
  title: string;
  subtitle: string;
  action: string;
  warns?: boolean;
  /** The whole subtitle is shown, and scrolled into view at the start. */
  mustBeRead?: boolean;
  /** The body stays mounted, hidden, while the row is closed. */
  keepsBody?: boolean;
  children: ReactNode;
}

/** A setting of the invoice in one line. A tap opens its editor. */
export function ReviewRow({
  icon,
  title,
  subtitle,
  action,
  warns,
  mustBeRead,
  isOpen,
  onToggle,
  onOpened,
  ...body
}: Props) {
  const styles = useThemedStyles(makeStyles);
  const row = useRef<ViewInstance>(null);
  // A ref, since changing it needn't draw the row again. `mustBeRead` counts only at the first
  // render: if it turns true later, as when someone starts to type a note, nothing scrolls.
  const isOpening = useRef(!!mustBeRead);

  // `isOpen` is still the state before the tap, so its opposite is what the row is about to
  // become. The ref is set first, to be ready for the layout that follows.
  function toggle(): void {
    isOpening.current = !isOpen;
    onToggle();
  }

  // Runs at each change of the row's size or position. Clearing the flag makes one opening scroll
  // once, so a field that grows later doesn't move the page. A row that the parent opens without a
  // tap isn't scrolled to.
  function onLayout(): void {
    if (isOpening.current) onOpened(row.current);
    isOpening.current = false;
  }

  return (
    <View ref={row} onLayout={onLayout} style={styles.row}>
      <Pressable
        role="button"
        aria-label={`${title}, ${subtitle}`}
        aria-expanded={isOpen}
        onPress={toggle}
        style={({ pressed }) => [styles.header, pressed && styles.pressed]}
      >
        <Icon name={icon} size={22} color={(warns ? styles.warning : styles.subtitle).color} />
        <View style={styles.texts}>
          <View style={styles.titleLine}>
            <Text style={styles.title}>{title}</Text>
            <Text style={styles.action}>{action}</Text>
            <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} color={styles.action.color} />
          </View>
          <Text numberOfLines={mustBeRead ? undefined : 2} style={[styles.subtitle, warns && styles.warning]}>
            {subtitle}
          </Text>
        </View>
      </Pressable>
      {isOpen || body.keepsBody ? (
        <View style={isOpen ? styles.body : styles.hidden}>{body.children}</View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { borderTopWidth: 1, borderTopColor: colors.border },
    header: {
      minHeight: 60,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingVertical: Spacing.sm,
    },
    pressed: { opacity: 0.5 },
    texts: { flex: 1 },
    titleLine: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    title: { ...textStyles(colors).label, flex: 1 },
    action: { ...boldText(15), color: colors.primary },
    subtitle: textStyles(colors).hint,
    warning: { color: colors.warningText },
    body: { gap: Spacing.sm, paddingBottom: Spacing.md },
    hidden: { display: 'none' },
  });
