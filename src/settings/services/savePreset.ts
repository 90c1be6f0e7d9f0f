import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { currentBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { amountText, currencySymbol } from '@/core/money';
import { messageOf } from '@/core/net';
import { fetchSignedInUser } from '@/core/session';
import { t } from '@/i18n/messages';
import { addService, type UserService } from '@/jobs/fields/services';
import { changeVisitPrices, countVisitsAtPrice, deleteService, updateService } from './presetData';
import type { PresetValues } from './presetForm';

// The exported functions return whether they worked, and tell the owner of a failure.

/** The phone chooses `id`, so that a second try after a lost answer doesn't add the service twice. */
export async function addPreset(id: string, values: PresetValues): Promise<boolean> {
  try {
    await addService((await fetchSignedInUser()).id, { ...values, id });
  } catch (failure) {
    logger.logEvent('service_save_fail', { stage: 'network', reason: messageOf(failure).slice(0, 80) });
    toastError(humanizeDbError(failure, t('settings.couldNotAddService')));
    return false;
  }
  const { is_unit_billing, is_high_volume } = values;
  logger.logEvent('service_added', { type: is_unit_billing ? 'unit' : 'standard', is_high_volume });
  return true;
}

export async function changePreset(preset: UserService, values: PresetValues): Promise<boolean> {
  try {
    const businessId = currentBusinessId();
    const saved = await updateService(businessId, preset, values);
    if (!saved) return false;
    // If another phone has changed the price too, `updateService` asks which one to keep. The owner may have kept the
    // other phone's price.
    const hasPrice = !saved.is_unit_billing && saved.default_price === values.default_price;
    if (hasPrice) await offerNewPrice(preset, values.default_price);
    return true;
  } catch (failure) {
    toastError(humanizeDbError(failure, t('settings.couldNotUpdateService')));
    return false;
  }
}

/** Offers to give the new price to booked visits that have the old one. */
async function offerNewPrice({ service_name, default_price }: UserService, newPrice: number): Promise<void> {
  if (default_price === null || default_price === newPrice) return;
  const old = { service_name, default_price };
  const count = await countVisitsAtPrice(old, newPrice);
  const symbol = currencySymbol();
  const price = amountText(newPrice, '');
  const isWanted =
    count > 0 &&
    (await confirmDialog({
      title: t('settings.updateRecurringJobsTitle'),
      message: t('settings.updateRecurringJobsBody', {
        count,
        symbol,
        oldPrice: amountText(default_price, ''),
        newPrice: price,
      }),
      confirmText: t('settings.updateRecurringJobsConfirm', { count }),
      cancelText: t('settings.updateRecurringJobsCancel'),
    }));
  if (!isWanted) return;
  try {
    await changeVisitPrices(old, newPrice);
    toast(t('settings.updateRecurringJobsDone', { count, symbol, price }));
  } catch (failure) {
    // The service itself has its new price by now.
    toastError(humanizeDbError(failure, t('settings.couldNotUpdateService')));
  }
}

/** Asks first. Also returns false if the owner keeps the service. */
export async function removePreset({ id, service_name }: UserService): Promise<boolean> {
  const isSure = await confirmDialog({
    title: t('settings.deleteService'),
    message: t('settings.deleteServiceBody', { name: service_name || t('settings.thisService') }),
    confirmText: t('common.delete'),
    destructive: true,
  });
  if (!isSure) return false;
  try {
    await deleteService(currentBusinessId(), id);
    return true;
  } catch (failure) {
    toastError(humanizeDbError(failure, t('settings.couldNotDeleteService')));
    return false;
  }
}
