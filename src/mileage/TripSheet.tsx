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
  /** Null for a new one */
  trip: MileageTrip | null;
  /** The day on which a new one starts out, such as "2025-04-10" */
  initialDate: string;
  /** `mayHaveChanged`: a save or delete failed, but perhaps only its answer got lost. */
  onClose: (mayHaveChanged: boolean) => void;
  /** After a save or a delete. The sheet doesn't close itself. */
  onSaved: () => void;
}

const titleOf = (trip: MileageTrip | null): string => t(trip ? 'mileage.editTrip' : 'mileage.addTrip');

/** Adds a trip by hand, or edits any trip. */
export function TripSheet({ visible, ctx, trip, initialDate, onClose, onSaved }: Props) {
  const given = useSameValue({ trip, initialDate });
  // The form begins anew at each opening, and when it is given something else meanwhile. While the sheet slides away
  // it stays as it is.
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
  /** To the form, or out of the sheet. */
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
