import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { PageSheet } from '@/app/ui/PageSheet';
import { useSameValue } from '@/app/ui/useSameValue';
import { generateLocalUuid } from '@/core/net';
import { t } from '@/i18n/messages';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';
import { usePickerClients } from './places/pickerClients';
import { TripPlacePicker } from './places/TripPlacePicker';
import { endTitle, TripFields } from './tripForm/TripFields';
import { type TripFormInput, useTripForm } from './tripForm/useTripForm';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  /** Null for a new trip */
  trip: MileageTrip | null;
  /** The date that a new trip starts with, such as "2025-04-10" */
  initialDate: string;
  /** `mayHaveChanged`: a failed save or delete may have reached the backend. */
  onClose: (mayHaveChanged: boolean) => void;
  /** After a save or a delete. The sheet doesn't close itself. */
  onSaved: () => void;
}

const titleOf = (trip: MileageTrip | null): string => t(trip ? 'mileage.editTrip' : 'mileage.addTrip');

/** Adds a trip by hand, or edits any trip. */
export function TripSheet({ visible, ctx, trip, initialDate, onClose, onSaved }: Props) {
  const given = useSameValue({ trip, initialDate });
  // Each opening starts a new form, and so does another `trip` or `initialDate`. The form stays the same while the
  // sheet slides away.
  const [opening, setOpening] = useState({ visible: false, given, id: '', fillings: 0 });
  if (visible !== opening.visible || (visible && given !== opening.given)) {
    setOpening({
      visible,
      given: visible ? given : opening.given,
      id: visible && !opening.visible ? generateLocalUuid() : opening.id,
      fillings: opening.fillings + Number(visible),
    });
  }
  const editor = useRef<EditorHandle>(null);

  return (
    <PageSheet
      isFullScreen
      ownHeader
      visible={visible}
      title={titleOf(opening.given.trip)}
      onClose={() => editor.current?.goBack()}
    >
      <TripEditor
        key={opening.fillings}
        ref={editor}
        ctx={ctx}
        {...opening.given}
        id={opening.id}
        onClose={onClose}
        onSaved={onSaved}
      />
    </PageSheet>
  );
}

interface EditorHandle {
  /** Returns to the form, or closes the sheet. */
  goBack: () => void;
}

interface EditorProps extends TripFormInput {
  ref: Ref<EditorHandle>;
  onClose: Props['onClose'];
}

function TripEditor({ ref, onClose, ...input }: EditorProps) {
  const { ctx, trip } = input;
  const editing = useTripForm(input);
  const clients = usePickerClients(ctx.businessId);
  const { picking, isBusy } = editing;

  function goBack(): void {
    if (picking) editing.closePicker();
    else if (!isBusy) onClose(editing.hasFailed);
  }
  useImperativeHandle(ref, () => ({ goBack }));

  if (!picking) {
    return (
      <>
        <ModalHeader
          title={titleOf(trip)}
          backLabel={t('common.cancel')}
          isBackDisabled={isBusy}
          onBack={goBack}
        />
        <TripFields editing={editing} ctx={ctx} trip={trip} />
      </>
    );
  }
  return (
    <>
      <ModalHeader title={endTitle(picking.end)} backLabel={t('common.back')} onBack={goBack} />
      <TripPlacePicker
        clients={clients}
        home={ctx.start}
        bias={ctx.start?.point ?? null}
        onPick={(place) => editing.pick(picking, place)}
      />
    </>
  );
}
