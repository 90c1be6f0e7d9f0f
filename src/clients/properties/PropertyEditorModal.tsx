/*
 * Mounts the editor only while it is visible, so each opening starts with fresh state. The key
 * does the same when the client or property changes; a new property gives a key such as
 * `c1:undefined`. One modal layer shows either the card or the address search, and the form's
 * state is held above both, so it survives while the search replaces the card.
 */
import { useState } from 'react';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { AddressSearchModal } from '../address/AddressSearchModal';
import { PropertyCard } from './ui/PropertyCard';
import { usePropertyEditor, type PropertyEditorProps } from './usePropertyEditor';

/** Adds a further address of a client, edits it or removes it from use. */
export const PropertyEditorModal = ({ visible, ...props }: PropertyEditorProps & { visible: boolean }) =>
  visible ? <OpenEditor key={`${props.clientId}:${props.property?.id}`} {...props} /> : null;

function OpenEditor(props: PropertyEditorProps) {
  useLanguage();
  const editor = usePropertyEditor(props);
  const [isSearching, setSearching] = useState(false);
  const closeSearch = () => setSearching(false);
  const title = t(editor.isNew ? 'clientForm.addPropertyTitle' : 'clientForm.editPropertyTitle');

  // A request to close, such as the back button, leaves the search first and closes the editor
  // only from the card.
  return (
    <ModalLayer
      transparent
      animationType="fade"
      aria-label={title}
      onRequestClose={isSearching ? closeSearch : props.onClose}
    >
      {isSearching ? (
        <AddressSearchModal
          visible
          inline
          allowManualFallback
          biasLocation={props.biasLocation}
          country={props.country}
          onSelect={editor.setAddress}
          onClose={closeSearch}
        />
      ) : (
        <PropertyCard
          title={title}
          editor={editor}
          onSearch={() => setSearching(true)}
          onClose={props.onClose}
        />
      )}
    </ModalLayer>
  );
}
