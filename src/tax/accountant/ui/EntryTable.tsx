/*
 * Draws entries as a table on a wide page and as a list on a narrow one, from the same rows. The
 * caller decides the order and formats the texts, while this component keeps just the number of
 * rows on show. The ARIA roles change with the layout, so that a screen reader meets columns where
 * there are columns and plain items elsewhere. Long lists start short and grow with a button.
 */
import { type ReactElement, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useIsWide } from './useIsWide';

/**
 * Both the first portion and the step: of 250 rows, 100 show at first, then 200, then all.
 */
const ROWS_AT_ONCE = 100;

/**
 * The `id` serves as the React key, so it must differ between the rows of a table.
 */
export interface EntryTableRow {
  id: string;
  title: string;
  amount: string;
  /** In the order of `headings`. On a wide page, each detail has a column. */
  details: string[];
  /** At the row's end, such as a button. */
  aside?: ReactElement | null;
}

interface Props {
  /** For the title, the details and the amount. */
  headings: string[];
  /**
   * A row needs two details fewer than there are headings, as the title takes the first heading
   * and the amount the last. Five headings go with three details.
   */
  rows: EntryTableRow[];
  emptyText: string;
}

/** A list of entries: a table on a desktop, and two lines for each on a phone. */
export function EntryTable({ headings, rows, emptyText }: Props) {
  const isWide = useIsWide();
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  // Stays as it is when other rows come in: a list that was extended to 200 goes on showing up to
  // 200.
  const [count, setCount] = useState(ROWS_AT_ONCE);
  // One row with an aside reserves the space in all of them, or the amounts wouldn't line up. Rows
  // that aren't on show yet count too, so the columns don't shift when more are loaded.
  const hasAside = rows.some(({ aside }) => aside);
  // Must stay below the hooks, since React needs the same hooks in each render, with or without
  // rows.
  if (!rows.length) return <Text style={texts.quiet}>{emptyText}</Text>;
  // On a wide page an empty detail keeps its cell, or the ones after it would move under the wrong
  // heading. On a narrow page it is dropped: '', 'Fuel' and '3 May' become 'Fuel · 3 May'.
  return (
    <>
      <View role={isWide ? 'table' : 'list'}>
        <SettingsGroup>
          {isWide ? (
            <View role="row" style={styles.row}>
              {headings.map((heading, place) => (
                <Text
                  key={heading}
                  role="columnheader"
                  style={[styles.hint, place === headings.length - 1 ? styles.amount : styles.cell]}
                >
                  {heading}
                </Text>
              ))}
              {hasAside ? <View role="columnheader" style={styles.aside} /> : null}
            </View>
          ) : null}
          {rows.slice(0, count).map(({ id, title, details, amount, aside }) => (
            <View key={id} role={isWide ? 'row' : 'listitem'} style={styles.row}>
              {isWide ? (
                [title, ...details].map((text, place) => (
                  <Text key={place} role="cell" style={[place ? styles.text : styles.label, styles.cell]}>
                    {text}
                  </Text>
                ))
              ) : (
                <View style={styles.cell}>
                  <Text style={styles.label}>{title}</Text>
                  <Text style={styles.hint}>{details.filter(Boolean).join(' · ')}</Text>
                </View>
              )}
              <Text role={isWide ? 'cell' : undefined} style={[styles.label, isWide && styles.amount]}>
                {amount}
              </Text>
              {hasAside ? (
                <View role={isWide ? 'cell' : undefined} style={styles.aside}>
                  {aside}
                </View>
              ) : null}
            </View>
          ))}
        </SettingsGroup>
      </View>
      {rows.length > count ? (
        <>
          {/* The button below isn't printed: this count shows that rows are missing. */}
          <Text style={texts.quiet}>{`${count} / ${rows.length}`}</Text>
          <Button
            variant="quiet"
            label={t('invoices.loadMore')}
            onPress={() => setCount(count + ROWS_AT_ONCE)}
          />
        </>
      ) : null}
    </>
  );
}

/**
 * Every row is laid out on its own, so the columns line up just because the heading and the
 * entries share these widths: fixed ones for the amount and the aside, and equal parts of the rest
 * for the cells.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.xs,
    },
    cell: { flex: 1 },
    amount: { width: 120, textAlign: 'right' },
    aside: { width: 48 },
    label: textStyles(colors).label,
    text: textStyles(colors).body,
    hint: textStyles(colors).hint,
  });
