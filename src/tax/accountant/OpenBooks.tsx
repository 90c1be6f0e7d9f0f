/*
 * Shows the books of one business: its name, a choice of period, and tabs for the report, the
 * invoices and the expenses. `OpenBooks` first points the app's shared backend access at this
 * business, and then renders `Pages`, whose loading relies on that. One call of `usePeriodReport`
 * supplies whichever tab is open, so changing the tab keeps the period and its figures. A return
 * to the page refreshes them. Leaving and refusals are passed up to the parent, which decides what
 * to show next.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { Tabs } from '@/app/ui/Tabs';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { CustomDates, PeriodChoice, periodName } from '../report/PeriodChoice';
import { daysInWords, REPORT_PERIODS, type ReportPeriod } from '../report/periodRange';
import { usePeriodReport } from '../report/useTaxReport';
import { type Books, enterBooksAsGuest } from './booksData';
import { crewPayReader } from './crewPay';
import { ExpenseList } from './ui/ExpenseList';
import { InvoiceList } from './ui/InvoiceList';
import { ReportPart } from './ui/ReportPart';
import { useIsWide } from './ui/useIsWide';

interface Props {
  books: Books;
  session: string;
  /** Called when the backend doesn't let the accountant read the books any more. */
  onRefused: () => void;
  /** Missing if there are no other books. */
  onLeave?: () => void;
}

/** Needs the business's id as `key`. */
export function OpenBooks(props: Props) {
  // The entry below happens once per mount. If other books came in under the same `key`, the
  // heading would change while the reports still read the former business.
  const { books, session } = props;
  // The entry keeps the function it is given, while the parent may pass a new one with each
  // render. So it gets one that stays the same.
  const onRefused = useStableCallback(props.onRefused);
  // Opens the books during the first render, as the components below load their data at once.
  useState(() => enterBooksAsGuest(books, session, onRefused));
  // A component of its own, because React renders it after this one has run: its hooks then find
  // the books already entered.
  return <Pages {...props} />;
}

/**
 * Pairs of a tab's value and the key of its text. `as const` keeps the values literal, and the
 * `tab` state takes its type from them. Another tab also needs its own branch in the render below.
 */
const TABS = [
  ['report', 'books.report'],
  ['invoices', 'phase7.invoices'],
  ['expenses', 'pnl.expenses'],
] as const;

function Pages({ books, session, onLeave }: Props) {
  const texts = useTextStyles();
  const isWide = useIsWide();
  const [tab, setTab] = useState<(typeof TABS)[number][0]>('report');
  const [period, setPeriod] = useState<ReportPeriod>('this_year');
  // Created once, so that a mere render doesn't hand `usePeriodReport` a different function.
  const [crewOf] = useState(() => crewPayReader(books.region.url, session));
  // The custom dates live here because `CustomDates` is unmounted under the other periods. This
  // way they survive a switch to 'this_year' and back.
  const [first, setFirst] = useState('');
  const [last, setLast] = useState('');
  const { shown, isLoading, failure, retry, refresh, revision } = usePeriodReport(
    period,
    first,
    last,
    crewOf,
  );
  useEffect(() => sitePage.onReturn(() => void refresh()), [refresh]);
  const days = shown ? daysInWords(shown.range, shown.profile.country) : undefined;
  // Both take the same props. A failure beside existing figures needs just a row, while without
  // figures it stands in their place.
  const Failed = shown ? RetryRow : LoadFailed;

  // Failure and figures can appear together: after a failed refresh, the earlier report may still
  // be shown. A report without its crew pay also gets the retry, and as `failure` can be empty
  // then, there is a text to fall back on.
  return (
    <>
      <View style={styles.head}>
        <Text role="heading" aria-level={1} style={[texts.heading, styles.name]}>
          {books.name}
        </Text>
        {onLeave ? <LinkButton icon="swap-horizontal" label={t('books.others')} onPress={onLeave} /> : null}
      </View>
      {isWide ? (
        <ChipRow label={t('phase7.period')}>
          {REPORT_PERIODS.map((each) => (
            <Chip
              key={each}
              isRadio
              label={periodName(each)}
              selected={each === period}
              onPress={() => setPeriod(each)}
            />
          ))}
        </ChipRow>
      ) : (
        <PeriodChoice period={period} days={days} onChoose={setPeriod} />
      )}
      {period === 'custom' ? (
        <View style={styles.dates}>
          <CustomDates first={first} last={last} onFirst={setFirst} onLast={setLast} />
        </View>
      ) : null}
      {isWide && days ? <Text style={texts.quiet}>{days}</Text> : null}
      <Tabs tabs={TABS} selected={tab} onSelect={setTab} />
      {isLoading ? <Loading /> : null}
      {failure || shown?.report.crewUnavailable ? (
        <Failed message={failure || t('phase7.taxLoadFailed')} onRetry={retry} />
      ) : null}
      {shown && tab === 'report' ? (
        <ReportPart
          loaded={shown}
          businessName={books.name}
          periodLabel={periodName(period)}
          revision={revision}
        />
      ) : null}
      {shown && tab === 'invoices' ? <InvoiceList loaded={shown} /> : null}
      {shown && tab === 'expenses' ? <ExpenseList loaded={shown} books={books} session={session} /> : null}
    </>
  );
}

/**
 * The growing name pushes the link to the far end of the line, and the wrap lets the link move
 * below a long name.
 */
const styles = StyleSheet.create({
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.md },
  name: { flexGrow: 1 },
  dates: { maxWidth: 520 },
});
