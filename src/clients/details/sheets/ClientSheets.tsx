import { NavigateSheet } from '@/run/home/order/NavigateSheet';
import { AddClientModal } from '../../form/AddClientModal';
import { PropertyEditorModal } from '../../properties/PropertyEditorModal';
import { readClientCoords } from '../clientPins';
import type { ClientPage } from '../useClientPage';
import { NotesDialog } from './NotesDialog';

/** The editors of the client's details, addresses and notes, and the choice of a maps app. */
export function ClientSheets({ page }: { page: ClientPage }) {
  const { actions, sheet, close } = page;
  const { client, userProfile, properties, refetch, updateClient } = page.details;
  // Without a client the editor would add a new one.
  if (!client) return null;
  const { address_text, lat, lng } = client;

  return (
    <>
      <AddClientModal
        isVisible={!!actions.editClientVisible}
        opensOnLimit={actions.editClientVisible === 'autopayLimit'}
        clientToEdit={client}
        onClose={() => actions.setEditClientVisible(false)}
        onClientAdded={() => {
          actions.setEditClientVisible(false);
          void refetch();
        }}
      />
      <PropertyEditorModal
        visible={sheet?.name === 'property'}
        clientId={client.id}
        property={sheet?.name === 'property' ? sheet.property : null}
        clientContact={client}
        firstPropertyId={properties.rows[0]?.id}
        country={userProfile?.country}
        biasLocation={readClientCoords(client)}
        initialAddress={address_text ? { address_text, lat, lng } : null}
        onSaved={refetch}
        onClose={close('property')}
      />
      <NotesDialog
        visible={sheet?.name === 'notes'}
        client={client}
        onSaved={({ notes, isQueued }) => {
          updateClient({ notes });
          if (!isQueued) void refetch();
        }}
        onClose={close('notes')}
      />
      <NavigateSheet
        visible={actions.showMapModal}
        onChoose={actions.openMapLink}
        onClose={() => actions.setShowMapModal(false)}
      />
    </>
  );
}
