/*
 * Shows either the list of vehicles or the form for one of them inside a single sheet, depending
 * on the `form` state. The list comes straight from `ctx.vehicles` and no copy is kept, so a
 * change becomes visible only after the caller answers `onChanged` with a new context. The form
 * reports back through `onSaved` and `onBack`, and both can ask for that reload before the list
 * returns.
 */
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Badge } from '@/app/ui/Badge';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { pickRowStyle, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { MileageContext, Vehicle } from '@/utils/mileage/records';
import { VehicleForm } from './VehicleForm';

interface Props {
  visible: boolean;
  ctx: MileageContext;
  onClose: () => void;
  /** Vehicles may have changed: the context is out of date. */
  onChanged: () => void;
}

/** An opened form. Each opening makes a new object, so that a late answer closes only its own form. */
interface OpenForm {
  /** Null for a new vehicle */
  vehicle: Vehicle | null;
}

export function VehiclesSheet({ visible, ctx, onClose, onChanged }: Props) {
  // Null shows the list. An object with a null `vehicle` shows the empty form, so the two nulls
  // mean different things.
  const [form, setForm] = useState<OpenForm | null>(null);
  const [wasVisible, setWasVisible] = useState(visible);
  // Setting state during the render, not in an effect, keeps a form left from last time from
  // flashing up when the sheet opens. `wasVisible` ends the repeat after one round. The reset
  // happens on opening and not on closing, so the content doesn't switch while the sheet goes
  // away.
  if (visible !== wasVisible) {
    setWasVisible(visible);
    if (visible) setForm(null);
  }

  const title = !form ? 'mileage.vehicles' : form.vehicle ? 'mileage.editVehicle' : 'mileage.addVehicle';
  return (
    <Sheet keyboardAware ownCloseButton={!form} visible={visible} title={t(title)} onClose={onClose}>
      {form ? (
        <VehicleForm
          ctx={ctx}
          vehicle={form.vehicle}
          onBack={(mayHaveChanged) => {
            // A save that seemed to fail may still have added or changed a row, so the list is
            // loaded anew before it is trusted again.
            if (mayHaveChanged) onChanged();
            setForm(null);
          }}
          onSaved={() => {
            onChanged();
            // Compares the objects, not the vehicles. If the user goes back during a slow save and
            // opens the same vehicle again, `current` is another object and the new form stays
            // open.
            setForm((current) => (current === form ? null : current));
          }}
        />
      ) : (
        <VehicleList vehicles={ctx.vehicles} onOpen={(vehicle) => setForm({ vehicle })} onClose={onClose} />
      )}
    </Sheet>
  );
}

interface ListProps {
  vehicles: readonly Vehicle[];
  /** Null adds a vehicle. */
  onOpen: (vehicle: Vehicle | null) => void;
  onClose: () => void;
}

/**
 * Tapping a row passes that vehicle on, and the add button passes null. Without vehicles a short
 * text stands above the buttons.
 */
function VehicleList({ vehicles, onOpen, onClose }: ListProps) {
  const texts = useTextStyles();
  const colors = useTheme();
  return (
    <View style={styles.list}>
      {vehicles.length ? null : <Text style={texts.quiet}>{t('mileage.noVehicles')}</Text>}
      {vehicles.map((vehicle) => (
        <Pressable
          key={vehicle.id}
          role="button"
          onPress={() => onOpen(vehicle)}
          style={({ pressed }) => [styles.row, { borderColor: colors.border }, pressed && styles.pressed]}
        >
          <View style={styles.words}>
            <Text style={texts.label}>{vehicle.name}</Text>
            <Text style={texts.hint}>{detailsOf(vehicle)}</Text>
          </View>
          {vehicle.is_default ? <Badge label={t('mileage.defaultVehicle')} tone="primary" /> : null}
          <Icon name="chevron-forward" size={22} color={colors.textSecondary} />
        </Pressable>
      ))}
      <Button label={t('mileage.addVehicle')} onPress={() => onOpen(null)} />
      <Button variant="quiet" label={t('common.close')} onPress={onClose} />
    </View>
  );
}

/**
 * With a plate this gives "123 ABC · Business vehicle", and without one just the part about the
 * owner.
 */
const detailsOf = ({ plate, ownership }: Vehicle): string => {
  const owner = t(ownership === 'crew_own' ? 'mileage.ownershipCrewOwn' : 'mileage.ownershipBusiness');
  return plate ? `${plate} · ${owner}` : owner;
};

const styles = StyleSheet.create({
  list: { gap: Spacing.sm },
  row: pickRowStyle,
  words: { flex: 1 },
  pressed: { opacity: 0.5 },
});
