/*
 * Edits the lines of a service with unit pricing and shows their total price and length. The
 * parent owns the list: an edit, a removal or an addition builds a new array and hands it to
 * `onChange`, and the result comes back as `items`. Lines are found by `id`, not by position. An
 * edited line passes through `withTotal` before it leaves, so the total shown beside it and the
 * sum below fit its quantity and rate.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents, currencySymbol as ownSymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import { formatTotalDuration, newUnitLine, sumOf, type UnitLine, withTotal } from './unitLines';

interface Props {
  items: readonly UnitLine[];
  /**
   * Gets the whole new list, not the line that changed. The old array and its lines are left as
   * they were.
   */
  onChange: (items: UnitLine[]) => void;
  currencySymbol?: string;
}

/** The lines that make up the price and the length of a service. */
export function UnitLineItemBuilder({ items, onChange, currencySymbol = ownSymbol() }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Null when the lines have no minutes, and then the clock text below is left out.
  const duration = formatTotalDuration(items);
  // The `id` as key keeps each group of fields with its own line when one above it is removed,
  // while the titles are numbered anew. An edit replaces the one line it concerns: with a rate of
  // 15.50, changing the quantity from 1 to 2 takes its total from 15.50 to 31, and the other lines
  // stay the same objects.
  return (
    <View style={styles.builder}>
      {items.map((line, index) => (
        <Line
          key={line.id}
          line={line}
          title={t('quickAdd.itemIndex', { n: index + 1 })}
          currencySymbol={currencySymbol}
          onChange={(fields) =>
            onChange(items.map((item) => (item.id === line.id ? withTotal({ ...item, ...fields }) : item)))
          }
          onRemove={() => onChange(items.filter(({ id }) => id !== line.id))}
        />
      ))}
      <LinkButton
        icon="add"
        label={t('quickAdd.addLineItem')}
        onPress={() => onChange([...items, newUnitLine()])}
      />
      {items.length ? (
        <View style={styles.totals}>
          <Text style={styles.label}>{amountWithCents(sumOf(items), currencySymbol)}</Text>
          {duration ? <Text style={styles.hint}>{`⏱ ${duration}`}</Text> : null}
        </View>
      ) : null}
    </View>
  );
}

interface LineProps {
  line: UnitLine;
  title: string;
  currencySymbol: string;
  /**
   * Carries just the edited field; the builder merges it into the line and works out the total.
   */
  onChange: (fields: Partial<UnitLine>) => void;
  onRemove: () => void;
}

/**
 * The fields hold texts as typed, so a half-written number isn't rewritten under the cursor. The
 * total is read from the line and not calculated here. The minutes are for one unit: a quantity of
 * 2 with 20 minutes adds 40 to the length of the service.
 */
function Line({ line, title, currencySymbol, onChange, onRemove }: LineProps) {
  const styles = useThemedStyles(makeStyles);
  // The fields have the same labels in each line, so the group's name is what tells a screen
  // reader which line they belong to.
  return (
    <View role="group" aria-label={title} style={styles.line}>
      <View style={styles.row}>
        <Text style={[styles.label, styles.fill]}>{title}</Text>
        <IconButton
          icon="close"
          label={`${t('common.delete')}, ${title}`}
          color={styles.hint.color}
          onPress={onRemove}
          style={styles.remove}
        />
      </View>
      <Field
        label={t('quickAdd.descriptionPlaceholderLabour')}
        value={line.description}
        onChangeText={(description) => onChange({ description })}
      />
      <View style={styles.row}>
        <View style={styles.quantity}>
          <Field
            label={t('quickAdd.qtyPlaceholder')}
            inputMode="decimal"
            value={line.quantity}
            onChangeText={(quantity) => onChange({ quantity })}
          />
        </View>
        <Text style={styles.hint}>×</Text>
        <View style={styles.rate}>
          <Field
            label={t('quickAdd.ratePlaceholder')}
            before={currencySymbol}
            inputMode="decimal"
            value={line.unit_price}
            onChangeText={(unit_price) => onChange({ unit_price })}
          />
        </View>
        <Text style={styles.label}>{`= ${amountWithCents(line.total, currencySymbol)}`}</Text>
      </View>
      <View style={styles.row}>
        <Icon name="time-outline" size={18} color={styles.hint.color} />
        <View style={styles.quantity}>
          <Field
            label={t('quickAdd.minPerUnitScheduling')}
            placeholder="0"
            inputMode="numeric"
            value={line.unit_duration}
            onChangeText={(unit_duration) => onChange({ unit_duration })}
          />
        </View>
        <Text style={[styles.hint, styles.rate]}>{t('quickAdd.minPerUnitScheduling')}</Text>
      </View>
    </View>
  );
}

/**
 * The negative margin of `remove` cancels the line's padding of 12, so the button reaches the
 * right edge. Having no padding at the top lets the button's own height make that space.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    builder: { gap: Spacing.sm },
    line: {
      gap: Spacing.sm,
      padding: 12,
      paddingTop: 0,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    fill: { flex: 1 },
    remove: { marginRight: -12 },
    quantity: { flex: 2 },
    rate: { flex: 3 },
    label: textStyles(colors).label,
    hint: textStyles(colors).hint,
    totals: { alignItems: 'flex-end' },
  });
