/*
 * Mounts the sheets and modals over the client list and connects them to the state in `overlays`.
 * A choice on the add sheet leads either to the client form or to the import, and a finished
 * change calls `onChanged`, so that the list loads again.
 */
import { ChangeFrequencyFlow } from '@/bulk/frequency/ChangeFrequencyFlow';
import { logger } from '@/core/logging/logger';
import { AddClientModal } from '../../form/AddClientModal';
import { ImportClientsModal } from '../../import/ImportClientsModal';
import type { ClientOverlays } from '../useClientOverlays';
import { AddSheet, type AddChoice } from './AddSheet';

interface Props {
  overlays: ClientOverlays;
  /**
   * The flow for changing frequencies is mounted only for managers.
   */
  isManager: boolean;
  /** Called when the list has to be loaded again. */
  onChanged: () => void;
}

export function Overlays({ overlays, isManager, onChanged }: Props) {
  const { form, setForm } = overlays;

  function add(choice: AddChoice): void {
    // No event is logged here, because `startImport` logs its own.
    if (choice === 'import_list') return overlays.startImport('add_sheet');
    logger.logEvent('add_client_source_selected', { choice });
    // Any object opens the form, as its visibility is `!!form`. "manual" gives `autoOpenImport:
    // false`, an empty form.
    setForm({ autoOpenImport: choice === 'import_contacts' });
  }

  return (
    <>
      <AddSheet
        visible={overlays.isAddSheetOpen}
        onClose={() => overlays.setIsAddSheetOpen(false)}
        onChosen={add}
      />
      <AddClientModal
        isVisible={!!form}
        clientToEdit={form?.clientToEdit}
        autoOpenImport={form?.autoOpenImport}
        onClose={() => setForm(null)}
        onClientAdded={() => {
          // The same callback serves new and edited clients.
          onChanged();
          setForm(null);
        }}
      />
      <ImportClientsModal
        visible={overlays.isImportOpen}
        onClose={overlays.closeImport}
        onImported={onChanged}
      />
      {isManager ? (
        <ChangeFrequencyFlow
          visible={overlays.isFrequencyOpen}
          onClose={() => overlays.setIsFrequencyOpen(false)}
          onSuccess={onChanged}
        />
      ) : null}
    </>
  );
}
