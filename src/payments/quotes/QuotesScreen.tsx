import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { AddButton } from '@/app/ui/AddButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { QuickAddModal } from '@/booking/QuickAddModal';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import { quoteBusinessToday } from '@/invoicing/quotes/quoteValidity';
import { useQuoteActions } from './list/useQuoteActions';
import { useQuoteList } from './list/useQuoteList';
import { useQuoteWizards } from './list/useQuoteWizards';
import { QuoteGroups } from './ui/QuoteGroups';
import { QuoteSheet } from './ui/QuoteSheet';

/** Follows quotes from their draft until the work is done. */
export function QuotesScreen({ navigation }: ScreenProps<'Quotes'>) {
  const styles = useThemedStyles(makeStyles);
  const { list, hasLoaded, hasFailed, isLoading, isRefreshing, reload, refresh } = useQuoteList();
  const { bookingWizard, invoiceWizard, writeNew, edit, review } = useQuoteWizards(reload);

  function openClient(clientId: string, scheduleQuoteId?: string): void {
    navigation.navigate('ClientDetails', { clientId, scheduleQuoteId });
  }

  const actions = useQuoteActions({ list, reload, edit, review, openClient });
  const [sheet, setSheet] = useState({ quoteId: '', visible: false });
  const sheetQuote = list.quotes.find(({ id }) => id === sheet.quoteId);
  const today = quoteBusinessToday();

  return (
    <View style={styles.screen}>
      <AppHeader title={t('quotes.title')} />
      {hasLoaded && hasFailed ? (
        <RetryRow message={t('quotes.couldNotLoad')} onRetry={reload} style={styles.failure} />
      ) : null}
      {hasLoaded ? (
        <QuoteGroups
          list={list}
          today={today}
          isRefreshing={isRefreshing}
          onRefresh={refresh}
          onOpen={({ id }) => setSheet({ quoteId: id, visible: true })}
          onSchedule={actions.run.schedule}
        />
      ) : isLoading ? (
        <Loading />
      ) : (
        <LoadFailed message={t('quotes.couldNotLoad')} onRetry={reload} />
      )}
      {hasLoaded || !isLoading ? <AddButton label={t('quotes.newQuote')} onPress={writeNew} /> : null}

      {sheetQuote ? (
        <QuoteSheet
          visible={sheet.visible}
          quote={sheetQuote}
          list={list}
          today={today}
          actions={actions}
          onClose={() => setSheet({ ...sheet, visible: false })}
        />
      ) : null}
      <QuickAddModal {...bookingWizard} country={getCachedCountry() ?? undefined} />
      <InvoiceWizardModal {...invoiceWizard} onNavigateToClient={openClient} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    failure: { marginHorizontal: Spacing.md, marginTop: Spacing.sm },
  });
