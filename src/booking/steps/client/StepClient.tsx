import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { filterClientsByQuery } from '@/clients/clientSearch';
import { AddClientModal } from '@/clients/form/AddClientModal';
import { splitNotedName } from '@/clients/form/contactText';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { BULK_IMPORT_NUDGE_BELOW } from '@/app/firstRun/firstRun';
import type { BookingClient, BookingSeed } from '../../types';
import { FooterBar } from '@/app/ui/FooterBar';
import { ClientRows } from './ClientRows';
import { NoRows, SourceNotice } from './ListNotices';
import { useClientList } from './useClientList';

const SEARCH_AFTER_MS = 200;

export interface StepClientProps {
  client?: Pick<BookingClient, 'id'> | null;
  /** A client was tapped, or added. */
  onSelect: (client: BookingClient) => void;
  onNewClientAdded?: () => void;
  /** If true, no client can be added. */
  isReschedule?: boolean;
  /** The first job's guide stands above, which the keyboard would take away. */
  isGuided?: boolean;
  /** From an offline note. The list is searched for its name, and a new client begins with both fields. */
  initialNote?: Pick<BookingSeed, 'name' | 'address'>;
  /** Offered to a business with few clients. */
  onBulkImport?: () => void;
}

export function StepClient(props: StepClientProps) {
  const { client, isReschedule, onBulkImport, onNewClientAdded } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const note = props.initialNote;
  const initialNote = useSameValue(note && { ...note, ...splitNotedName(note.name ?? '') });
  const onSelect = useStableCallback(props.onSelect);

  const { clients, autopayIds, source, isLoading, reload } = useClientList();
  const [typed, setTyped] = useState(initialNote?.name ?? '');
  const query = useSettled(typed);
  const found = useMemo(() => filterClientsByQuery(clients, query), [clients, query]);
  const [isAdding, setIsAdding] = useState(false);

  const add = isReschedule ? undefined : () => setIsAdding(true);
  const hasFewClients = source === 'live' && !isLoading && clients.length < BULK_IMPORT_NUDGE_BELOW;

  function takeNewClient(added: BookingClient): void {
    setIsAdding(false);
    void reload();
    onSelect(added);
    onNewClientAdded?.();
  }

  return (
    <View style={styles.step}>
      <View style={styles.search}>
        <Field
          label={t('clients.search')}
          // eslint-disable-next-line jsx-a11y/no-autofocus -- searching is what the step is for
          autoFocus={!props.isGuided}
          returnKeyType="search"
          clearButtonMode="while-editing"
          value={typed}
          onChangeText={setTyped}
        />
      </View>
      {clients.length ? <SourceNotice source={source} isLoading={isLoading} onRetry={reload} /> : null}

      {found.length ? (
        // The new key makes each search begin at the top.
        <ClientRows
          key={query}
          clients={found}
          autopayIds={autopayIds}
          chosenId={client?.id}
          onSelect={onSelect}
        />
      ) : (
        <NoRows
          source={source}
          isLoading={isLoading}
          onRetry={reload}
          hasClients={clients.length > 0}
          isSearching={!!(typed || query)}
          onAdd={add}
        />
      )}

      {add ? (
        <FooterBar>
          <Button variant="quiet" icon="add" label={t('quickAdd.newClient')} onPress={add} />
          {onBulkImport && hasFewClients && !typed ? (
            <LinkButton label={t('quickAdd.bulkImport')} onPress={onBulkImport} style={styles.bulkImport} />
          ) : null}
        </FooterBar>
      ) : null}
      <AddClientModal
        isVisible={isAdding}
        initialNote={initialNote}
        onClientAdded={takeNewClient}
        onClose={() => setIsAdding(false)}
      />
    </View>
  );
}

/** The text as it was when the user last paused. */
function useSettled(typed: string): string {
  const [settled, setSettled] = useState(typed);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(typed), SEARCH_AFTER_MS);
    return () => clearTimeout(timer);
  }, [typed]);
  return settled;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    search: { padding: Spacing.md },
    bulkImport: { justifyContent: 'center', marginBottom: -Spacing.sm },
  });
