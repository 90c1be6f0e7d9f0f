import { useState } from 'react';
import { confirmDialog, toastError } from '@/core/dialogs';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { generateLocalUuid, isOfflineFailure } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { noSurcharge } from '../../../supabase/functions/_shared/fees/surcharge';
import type { BiasPoint, ChosenAddress } from '../address/places';
import type { ClientAddress } from '../types';
import { billingColumns, billingProblem } from './billingForm';
import type { ClientContact } from './contacts';
import type { ClientProperty } from './properties';
import { addProperty, updateProperty } from './propertyRows';
import { savePropertyEdit, type PropertyAddress } from './saveProperty';
import { useBillingForm } from './useBillingForm';

export interface PropertyEditorProps {
  clientId: string;
  /** If missing, a new property is added. */
  property?: ClientProperty | null;
  country?: string | null;
  biasLocation?: BiasPoint | null;
  /** Fills the address field for a new property. */
  initialAddress?: Partial<ClientAddress> | null;
  /** This and `firstPropertyId` fill the contacts of the billing fields. */
  clientContact?: ClientContact | null;
  firstPropertyId?: string | null;
  onClose: () => void;
  /** Called after a save or removal, before `onClose`. Also if no answer came, as the write may have worked. */
  onSaved: () => void;
}

export type PropertyEditor = ReturnType<typeof usePropertyEditor>;

export function usePropertyEditor(props: PropertyEditorProps) {
  const { clientId, property } = props;
  const [fields, setFields] = useFields(props);
  const billing = useBillingForm(property?.id, props.firstPropertyId, props.clientContact);
  const { write, isWriting, banner, setBanner } = useWrite(props);
  const [newId] = useState(generateLocalUuid);
  const mayPassFees = !noSurcharge(props.country);

  async function handleSave() {
    const { address } = fields;
    if (!address.address_text.trim()) return setFields({ isAddressMissing: true });
    const problem = billing.form && billingProblem(billing.form);
    if (problem) return setBanner(t(problem));

    const columns = {
      label: fields.label.trim() || null,
      ...(billing.form && billingColumns(billing.form, mayPassFees)),
    };
    await write('clientForm.savePropertyFailed', async (businessId) => {
      if (!property) return addProperty({ id: newId, businessId, clientId }, { ...columns, ...address });
      const outcome = await savePropertyEdit(property, businessId, address, columns);
      if (outcome === 'visitsLeftBehind') toastError(t('clientForm.propertyReStampFailed'));
      return outcome !== 'notSaved';
    });
  }

  async function handleArchive() {
    if (!property || !(await confirmRemoval())) return;
    await write('clientForm.removePropertyFailed', (businessId) =>
      updateProperty({ id: property.id, businessId, clientId }, { archived: true }),
    );
  }

  return {
    ...fields,
    isNew: !property,
    billing,
    mayPassFees,
    banner,
    isWriting,
    setLabel: (label: string) => setFields({ label }),
    setAddress: ({ address, lat, lng }: ChosenAddress) =>
      setFields({ address: { address_text: address, lat, lng }, isAddressMissing: false }),
    handleSave,
    handleArchive,
  };
}

const confirmRemoval = () =>
  confirmDialog({
    title: t('clientForm.removePropertyTitle'),
    message: t('clientForm.removePropertyBody'),
    confirmText: t('clientForm.removePropertyConfirm'),
    destructive: true,
  });

interface Fields {
  label: string;
  address: PropertyAddress;
  isAddressMissing: boolean;
}

/**
 * The fields are filled again if the property changes. Compared by value, as callers pass new objects at each render.
 */
function useFields({ property, initialAddress }: PropertyEditorProps) {
  const { address_text, lat = null, lng = null } = property ?? initialAddress ?? {};
  const start: Fields = {
    label: property?.label ?? '',
    address: { address_text: address_text ?? '', lat, lng },
    isAddressMissing: false,
  };
  const source = JSON.stringify(start);
  const [kept, setKept] = useState({ source, fields: start });
  if (kept.source !== source) setKept({ source, fields: start });
  const change = (fields: Partial<Fields>) =>
    setKept((before) => ({ ...before, fields: { ...before.fields, ...fields } }));
  return [kept.fields, change] as const;
}

/** Runs the editor's writes. If the editor was closed meanwhile, a failure is shown in a toast. */
function useWrite({ onSaved, onClose }: PropertyEditorProps) {
  const [isWriting, setWriting] = useState(false);
  const [banner, setBanner] = useState('');
  const isOpen = useIsMounted();

  const finish = useStableCallback(() => {
    onSaved();
    if (isOpen.current) onClose();
  });

  /** `send` returns false if the user has cancelled the save. */
  async function write(failureKey: TextKey, send: (businessId: string) => Promise<unknown>) {
    const businessId = getCachedBusinessId();
    if (!businessId) return setBanner(t('clientForm.notSignedIn'));
    setBanner('');
    setWriting(true);
    try {
      if ((await send(businessId)) !== false) finish();
    } catch (failure) {
      (isOpen.current ? setBanner : toastError)(humanizeDbError(failure, t(failureKey)));
      if (isOfflineFailure(failure)) onSaved();
    }
    setWriting(false);
  }

  return { write, isWriting, banner, setBanner };
}
