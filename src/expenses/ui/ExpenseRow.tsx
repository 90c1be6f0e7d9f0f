/*
 * Draws one expense as a card that can be tapped to open it and swiped to delete it. The row holds
 * no data of its own: it reads the expense and hands each action to the callbacks from its parent.
 * An expense that still needs review is held, which changes the card's colours, adds a note that
 * it isn't counted, and offers a button to accept it. The upper part has the texts and the amount,
 * and the lower part has the date, the tags and the receipt.
 */
import { memo } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents, readStoredAmount } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { RowButton, SwipeableJobRow, type SwipeRegistry } from '@/run/cards/swipeRow';
import { categoryLabel, getExpenseCategory } from '@/tax/expenseCategories';
import type { Expense } from '../types';
import { TagButton } from './TagButton';

interface Props {
  expense: Expense;
  /**
   * Decides the currency symbol and how the date is written.
   */
  country: string | null;
  /** Such as "GST". */
  taxLabel: string;
  /** The expense's acceptance still waits to be sent. */
  isAcceptWaiting: boolean;
  /**
   * Shared with the swipe row, which is known there by the expense's id.
   */
  registry: SwipeRegistry;
  onOpen: (expense: Expense) => void;
  onChangeCategory: (expense: Expense) => void;
  onAccept: (expense: Expense) => void;
  /**
   * Gets the stored path of the receipt, not the expense. The button exists only when there is
   * one.
   */
  onViewReceipt: (path: string) => void;
  onDelete: (expense: Expense) => void;
}

/**
 * Renders again only when a prop is a different value or object. The parent should pass callbacks
 * that stay the same between renders, and a new expense object when something in it changes.
 */
export const ExpenseRow = memo(function ExpenseRow(props: Props) {
  // A new language changes none of the props, so without this hook the memoised row would keep its
  // old texts.
  useLanguage();
  const { expense, country, registry } = props;
  const styles = useThemedStyles(makeStyles);
  // A null counts as not held.
  const isHeld = expense.needs_review === true;
  const open = () => props.onOpen(expense);

  function remove(): void {
    // Closes the swiped row first, so that it isn't left open if the expense stays in the list.
    registry.close(expense.id);
    props.onDelete(expense);
  }

  // The whole card takes the tap, but only its texts are "the button": a screen reader can't reach a button
  // inside another.
  return (
    <SwipeableJobRow
      id={expense.id}
      registry={registry}
      bottomGap={0}
      right={{ label: t('expenses.deleteSwipe'), icon: 'trash-outline', onPress: remove }}
    >
      <Pressable
        accessible={false}
        tabIndex={-1}
        onPress={open}
        testID="expense-row"
        style={[styles.card, isHeld && styles.held]}
      >
        <RowButton onPress={open} style={styles.main}>
          <View style={styles.words}>
            <Text style={styles.title}>{expense.description || t('expenses.untitled')}</Text>
            {expense.vendor ? (
              <Text numberOfLines={1} style={styles.hint}>
                {expense.vendor}
              </Text>
            ) : null}
          </View>
          <View style={styles.sum}>
            <Text style={[styles.title, isHeld && styles.warning]}>
              {amountWithCents(readStoredAmount(expense.amount), getCurrencySymbol(country))}
            </Text>
            {isHeld ? <Text style={styles.notCounted}>{t('phaseB1.notCounted')}</Text> : null}
          </View>
        </RowButton>
        <Facts {...props} isHeld={isHeld} />
      </Pressable>
    </SwipeableJobRow>
  );
});

/**
 * The lower line of the card. The callbacks stay together in the remaining props, and whether the
 * expense is held comes from the row, so both parts agree.
 */
function Facts({
  expense,
  country,
  taxLabel,
  isHeld,
  isAcceptWaiting,
  ...props
}: Props & { isHeld: boolean }) {
  const styles = useThemedStyles(makeStyles);
  const { category, date_incurred, receipt_url } = expense;
  // Undefined for a missing or unknown category. The tag then gets the price tag icon and the
  // warning tone, which draws the eye to what still needs a choice.
  const known = getExpenseCategory(category);
  // A waiting acceptance hasn't changed the expense yet, so the card still looks held. The tag
  // then says that it is queued and is disabled, so the same expense can't be accepted twice from
  // here.
  const acceptance = t(isAcceptWaiting ? 'expenses.acceptQueued' : 'expenses.acceptExpense');
  // JavaScript reads a date without a time as midnight UTC. Formatting it in UTC as well keeps the
  // day: in a zone five hours behind, "2024-03-01" would otherwise show as 29 February.
  return (
    <View style={styles.facts}>
      <Text style={styles.hint}>
        {new Date(date_incurred).toLocaleDateString(getDateLocale(country), { timeZone: 'UTC' })}
      </Text>
      <TagButton
        icon={known?.icon ?? 'pricetag-outline'}
        label={categoryLabel(category)}
        action={t('expenses.changeCategoryTitle')}
        tone={known ? undefined : 'warning'}
        isOnTone={isHeld}
        onPress={() => props.onChangeCategory(expense)}
      />
      {isHeld ? (
        <TagButton
          icon="alert-circle-outline"
          label={`${t('expenses.reviewBadge')} · ${acceptance}`}
          tone="warning"
          isOnTone
          disabled={isAcceptWaiting}
          onPress={() => props.onAccept(expense)}
        />
      ) : null}
      {expense.gst_included ? <Text style={[styles.tax, isHeld && styles.taxOnHeld]}>{taxLabel}</Text> : null}
      {receipt_url ? (
        <IconButton
          icon="document-text-outline"
          label={t('phaseB1.viewReceipt')}
          onPress={() => props.onViewReceipt(receipt_url)}
        />
      ) : null}
    </View>
  );
}

/**
 * The style for a held card comes after the normal one in the array, so its border and background
 * win. That background is the same colour as the tax tag's, so on a held card the tag takes the
 * normal card colour to stay visible.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      paddingTop: Spacing.sm + Spacing.xs,
      paddingHorizontal: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    held: {
      borderColor: colors.warningBg,
      borderLeftWidth: 4,
      borderLeftColor: colors.warning,
      backgroundColor: colors.warningBg,
    },
    main: { flexDirection: 'row', gap: Spacing.md },
    words: { flex: 1 },
    sum: { alignItems: 'flex-end' },
    title: textStyles(colors).label,
    hint: textStyles(colors).hint,
    warning: { color: colors.warningText },
    notCounted: { ...boldText(13), color: colors.warningText },
    facts: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.sm },
    tax: {
      ...boldText(12),
      paddingHorizontal: 6,
      paddingVertical: 2,
      marginVertical: Spacing.sm, // for when the tag is alone on the card's last line
      borderRadius: Radius.sm,
      color: colors.warningText,
      backgroundColor: colors.warningBg,
    },
    taxOnHeld: { backgroundColor: colors.bgCard },
  });
