/*
 * Edits a draft of one vehicle and saves it, and for a stored vehicle also offers to make it the
 * default or to archive it. The draft is filled once when the form mounts, so a newer `vehicle`
 * prop doesn't overwrite what the user typed. The three writes go through `run`, which shares one
 * busy state and one error text between them. `onSaved` follows only a write that succeeded; after
 * a failed one the form stays open with its draft.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { confirmDialog } from '@/core/dialogs';
import { generateLocalUuid } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import type { MileageContext, Vehicle, VehicleDraft } from '@/utils/mileage/records';
import {
  archiveVehicle,
  saveVehicle,
  setDefaultVehicle,
  validVehicleDraft,
} from '@/utils/mileage/vehicleData';

/**
 * Feeds both the chips and the help text below them, which shows just for the chosen one. `as
 * const` keeps the literal types, so that the values fit the draft's `ownership` and the keys fit
 * `t`.
 */
const OWNERSHIPS = [
  {
    ownership: 'business',
    label: 'mileage.ownershipBusiness',
    help: 'mileage.ownershipBusinessHelp',
  },
  {
    ownership: 'crew_own',
    label: 'mileage.ownershipCrewOwn',
    help: 'mileage.ownershipCrewOwnHelp',
  },
] as const;

interface Props {
  ctx: MileageContext;
  /** Null for a new vehicle */
  vehicle: Vehicle | null;
  /** `mayHaveChanged`: a failed save may have reached the backend. */
  onBack: (mayHaveChanged: boolean) => void;
  onSaved: () => void;
}

export function VehicleForm({ ctx, vehicle, onBack, onSaved }: Props) {
  const texts = useTextStyles();
  // The function form runs `draftOf` on the first render only. A new vehicle therefore keeps one
  // generated id for as long as the form is mounted, and a second try at saving names the same
  // vehicle instead of adding another.
  const [draft, setDraft] = useState(() => draftOf(vehicle));
  const [problem, setProblem] = useState<TextKey | null>(null);
  const [isBusy, whileBusy] = useBusy();

  const run = (write: () => Promise<void>) =>
    whileBusy(async () => {
      // Takes away the error of the previous try while this one runs.
      setProblem(null);
      try {
        await write();
      } catch {
        setProblem('mileage.saveFailed');
        // Leaves before `onSaved`, so the form stays and the user can try again.
        return;
      }
      // Stands outside the `try`, so that an error thrown by the caller's handler isn't shown as a
      // failed save.
      onSaved();
    });

  function save(): void {
    // A draft that can't be right, such as one with the date "2026-02-30", stops here with a
    // message and no request is sent.
    if (validVehicleDraft(draft)) void run(() => saveVehicle(ctx, draft, vehicle));
    else setProblem('mileage.invalidVehicle');
  }

  // Saying no writes nothing and leaves the form as it was. The form becomes busy only after the
  // answer, because the dialog is awaited outside `run`.
  async function remove({ id }: Vehicle): Promise<void> {
    const isSure = await confirmDialog({
      title: t('mileage.archiveVehicleTitle'),
      message: t('mileage.archiveVehicleBody'),
      confirmText: t('mileage.archiveVehicle'),
      destructive: true,
    });
    if (isSure) await run(() => archiveVehicle(ctx, id));
  }

  // A text input bound to one key of the draft. The spread keeps the other keys, and the three
  // allowed names are those whose values are plain strings.
  const field = (name: 'name' | 'plate' | 'placedInService', label: string) => (
    <Section title={label}>
      <Field
        label={label}
        placeholder=""
        value={draft[name]}
        onChangeText={(text) => setDraft({ ...draft, [name]: text })}
      />
    </Section>
  );

  return (
    <View style={styles.form}>
      {field('name', t('mileage.vehicleName'))}
      {field('plate', t('mileage.vehiclePlate'))}
      {field('placedInService', t('mileage.vehicleInService'))}
      <Section title={t('mileage.ownershipLabel')}>
        <ChipRow label={t('mileage.ownershipLabel')}>
          {OWNERSHIPS.map(({ ownership, label }) => (
            <Chip
              key={ownership}
              label={t(label)}
              selected={draft.ownership === ownership}
              onPress={() => setDraft({ ...draft, ownership })}
            />
          ))}
        </ChipRow>
        {OWNERSHIPS.map(({ ownership, help }) =>
          draft.ownership === ownership ? (
            <Text key={ownership} style={texts.hint}>
              {t(help)}
            </Text>
          ) : null,
        )}
      </Section>
      <InlineError message={problem && t(problem)} />
      <Button label={t('common.save')} disabled={isBusy} onPress={save} />
      {vehicle && !vehicle.is_default ? (
        <Button
          variant="info"
          label={t('mileage.makeDefault')}
          disabled={isBusy}
          onPress={() => void run(() => setDefaultVehicle(ctx, vehicle.id))}
        />
      ) : null}
      {vehicle ? (
        <Button
          variant="danger"
          label={t('mileage.archiveVehicle')}
          disabled={isBusy}
          onPress={() => void remove(vehicle)}
        />
      ) : null}
      <Button
        variant="quiet"
        label={t('common.back')}
        onPress={() => onBack(problem === 'mileage.saveFailed')}
      />
    </View>
  );
}

/**
 * Inputs need strings, so a missing plate or date becomes ''. With null for the vehicle, the
 * result is a fresh id, three empty strings and 'business'.
 */
const draftOf = (vehicle: Vehicle | null): VehicleDraft => ({
  id: vehicle?.id ?? generateLocalUuid(),
  name: vehicle?.name ?? '',
  plate: vehicle?.plate ?? '',
  placedInService: vehicle?.placed_in_service ?? '',
  ownership: vehicle?.ownership ?? 'business',
});

const styles = StyleSheet.create({ form: { gap: Spacing.md } });
