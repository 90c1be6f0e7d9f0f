/*
 * Lists the lines of a document and lets the user edit, add and remove them in place. The lines
 * belong to the parent: an edit builds a new list and hands it to `onChange`, and the card shows
 * the result when it comes back as a prop. The card itself only remembers which part of which line
 * is open, so at most one description or one pair of price fields is shown at a time. Enter in a
 * description leads on to the price of the same line.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents, readTyped } from '@/core/money';
import { t } from '@/i18n/messages';
import {
  isQuantifiedLine,
  type LineItem,
  newBlankLine,
  withEdit,
  withoutMinus,
} from '../../../lines/lineItems';
import { type FieldFocus, useFieldFocus } from './useFieldFocus';

/** The part of a line that is being edited. "price" includes the quantity. */
type LinePart = 'description' | 'price';

interface Props {
  lines: readonly LineItem[];
  /**
   * Gets the complete new list. The given one is read-only and isn't changed in place.
   */
  onChange: (lines: LineItem[]) => void;
  currencySymbol: string;
  byQuantity?: boolean | null;
}

/** The lines as the invoice lists them. A tap on a description or a price edits it in place. */
export function LineCard({ lines, onChange, currencySymbol, byQuantity }: Props) {
  const styles = useThemedStyles(makeStyles);
  // The line is remembered by its id and not by its index, so the edit stays with its line when
  // another one is removed. Undefined means that no line is being edited.
  const [edit, setEdit] = useState<{ id: string; part: LinePart }>();
  // One focus object serves the fields of all lines, since only one edit can be open. Its callback
  // ends that edit, whichever line it belongs to.
  const focus = useFieldFocus(() => setEdit(undefined));

  const change = (id: string, fields: Partial<LineItem>) => onChange(withEdit(lines, id, fields));

  // Adds a blank line at the end and opens its description at once. The line is made first because
  // its id is needed twice, in the list and in the edit. If the parent didn't take over the new
  // list, no line would match that id and no field would open.
  function addLine(): void {
    const line = newBlankLine(byQuantity);
    onChange([...lines, line]);
    setEdit({ id: line.id, part: 'description' });
  }

  return (
    <View style={styles.card}>
      {lines.map((line, index) => (
        <View
          key={line.id}
          role="group"
          aria-label={line.description.trim() || t('quickAdd.itemIndex', { n: index + 1 })}
          style={styles.line}
        >
          <Line
            line={line}
            currencySymbol={currencySymbol}
            focus={focus}
            edited={edit?.id === line.id ? edit.part : undefined}
            onEdit={(part) => setEdit({ id: line.id, part })}
            onChange={(fields) => change(line.id, fields)}
            onRemove={lines.length > 1 ? () => onChange(lines.filter(({ id }) => id !== line.id)) : undefined}
          />
        </View>
      ))}
      <LinkButton icon="add" label={t('invoiceWizard.addLine')} onPress={addLine} style={styles.add} />
    </View>
  );
}

interface LineProps {
  line: LineItem;
  currencySymbol: string;
  focus: FieldFocus;
  edited?: LinePart;
  onEdit: (part: LinePart) => void;
  onChange: (fields: Partial<LineItem>) => void;
  /**
   * Absent when the line is the only one, so the card can't empty the list. The price then ends
   * the row and takes over the right inset.
   */
  onRemove?: () => void;
}

/**
 * One line: description, amount and delete button in a row, with the price fields below while the
 * price is edited. The amount shown is `line.amount` as it stands; it isn't multiplied out here
 * from rate and quantity.
 */
function Line(props: LineProps) {
  const { line, currencySymbol, edited, onEdit, onRemove } = props;
  const styles = useThemedStyles(makeStyles);
  const amount = amountWithCents(line.amount, currencySymbol);
  return (
    <>
      <View style={styles.row}>
        <Description {...props} />
        <Pressable
          role="button"
          aria-label={`${t('dayClosure.editPrice')}, ${amount}`}
          onPress={() => onEdit('price')}
          style={[styles.price, !onRemove && styles.last]}
        >
          <Text style={styles.amount}>{amount}</Text>
          <Icon name="pencil" size={14} color={styles.caption.color} />
        </Pressable>
        {onRemove ? (
          <IconButton
            icon="close-circle-outline"
            size={20}
            color={styles.caption.color}
            label={t('common.delete')}
            onPress={onRemove}
          />
        ) : null}
      </View>
      {edited === 'price' ? <PriceFields {...props} /> : null}
    </>
  );
}

/**
 * A text that can be tapped, or a field while the description is edited. Enter submits without
 * blurring the field ("submit"), and the submit handler switches the edit to the price, whose
 * first field takes the focus when it appears.
 */
function Description({ line, currencySymbol, focus, edited, onEdit, onChange }: LineProps) {
  const styles = useThemedStyles(makeStyles);
  const placeholder = t('invoiceWizard.lineDescPlaceholder');
  // Trimmed for display only. The field gets the text as it is, or a space typed at the end of a
  // word would vanish before the next word. A description of nothing but spaces shows the
  // placeholder.
  const description = line.description.trim();
  if (edited === 'description') {
    return (
      <View style={styles.description}>
        <Field
          {...focus}
          autoFocus
          label={placeholder}
          enterKeyHint="next"
          submitBehavior="submit"
          value={line.description}
          onChangeText={(text) => onChange({ description: text })}
          onSubmitEditing={() => onEdit('price')}
        />
      </View>
    );
  }
  return (
    <Pressable role="button" onPress={() => onEdit('description')} style={styles.description}>
      <Text style={description ? styles.text : styles.placeholder}>{description || placeholder}</Text>
      {isQuantifiedLine(line) ? (
        <Text style={styles.caption}>{`${line.qty} × ${amountWithCents(line.rate, currencySymbol)}`}</Text>
      ) : null}
    </Pressable>
  );
}

/**
 * Each field keeps its own text, which starts from the line when the fields appear, and passes on
 * the number read from it at every keystroke. While the fields stay open, a change of the line
 * from elsewhere doesn't reach that text. A rate of 0 starts as an empty field.
 */
function PriceFields({ line, currencySymbol, focus, onChange }: LineProps) {
  const styles = useThemedStyles(makeStyles);
  // Kept as typed, or "12." would lose its point.
  const [rate, setRate] = useState(String(line.rate || ''));
  // No quantity and a quantity of 0 both start as an empty field, which shows the placeholder "1".
  const [qty, setQty] = useState(String(line.qty || ''));
  return (
    <View style={styles.fields}>
      <View style={styles.rate}>
        <Field
          {...focus}
          autoFocus
          selectTextOnFocus
          label={t('invoiceWizard.priceLabel', { symbol: currencySymbol })}
          placeholder="0"
          before={currencySymbol}
          inputMode="decimal"
          value={rate}
          onChangeText={(text) => {
            setRate(withoutMinus(text));
            onChange({ rate: readTyped(text) });
          }}
        />
      </View>
      <View style={styles.quantity}>
        <Field
          {...focus}
          selectTextOnFocus
          label={t('invoiceWizard.qtyLabel')}
          placeholder="1"
          before="×"
          inputMode="numeric"
          value={qty}
          onChangeText={(text) => {
            setQty(withoutMinus(text));
            // A result of 0 is passed on as null, so the line then has no quantity, rather than a
            // quantity of 0.
            onChange({ qty: readTyped(text) || null });
          }}
        />
      </View>
    </View>
  );
}

/**
 * The left inset of each line, and the right one where no delete button ends the row.
 */
const INSET = 12;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: { borderWidth: 1, borderColor: colors.border, borderRadius: Radius.md },
    line: { paddingLeft: INSET, borderBottomWidth: 1, borderBottomColor: colors.border },
    row: { flexDirection: 'row', alignItems: 'center' },
    description: { flex: 1, minHeight: 52, justifyContent: 'center', paddingVertical: 6 },
    text: textStyles(colors).body,
    placeholder: textStyles(colors).quiet,
    caption: textStyles(colors).hint,
    price: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: 6, paddingLeft: Spacing.sm },
    last: { paddingRight: INSET },
    amount: textStyles(colors).label,
    fields: { flexDirection: 'row', gap: Spacing.sm, paddingRight: INSET, paddingBottom: INSET },
    rate: { flex: 3 },
    quantity: { flex: 2 },
    add: { paddingHorizontal: Spacing.sm },
  });
