import { getDefaultMapApp, openMap } from '@/app/ui/mapLauncher';
import { chooseDialog, toastError } from '@/core/dialogs';
import { isOwnerOrOffice } from '@/core/identity';
import { getPhoneLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { isRunning } from '@/seasonal/screen/ui/stages';
import { normalizeBusinessCountry } from '../../../../supabase/functions/_shared/country';
import { ClientHeaderCard } from '../ClientHeaderCard';
import { needsNewSetup } from '../autopay/authority';
import { emailBouncesOf } from '../figures';
import type { PageProps } from '../useClientPage';
import {
  businessHasHowToPay,
  chosenPaymentLabel,
  usualPaymentChoices,
  usualPaymentLabel,
} from '../../usualPayment';
import { saveClientColumns } from '../../saving/saveColumns';

/** Connects the header card with the page's actions. */
export function Header({ page, client }: PageProps) {
  const { details, actions, setup, open } = page;
  const { userProfile: profile, authority } = details;
  const paymentChoices = usualPaymentChoices(profile);
  const hasUsualPayment =
    isOwnerOrOffice() &&
    'usual_payment_method' in client &&
    normalizeBusinessCountry(profile?.country) === 'US' &&
    businessHasHowToPay(profile);

  const hasDearSeason = page.seasonals.agreements.some(
    (agreement) => isRunning(agreement) && agreement.autoPay === 'over_limit',
  );

  const isAboveLimit = details.invoices.rows.some(({ above_autopay_limit }) => above_autopay_limit);
  // A charge above the limit fails too, but then the limit must be raised first.
  const isDeclined = authority.wasDeclined && !isAboveLimit;

  async function navigate(): Promise<void> {
    const type = await getDefaultMapApp();
    if (type && client.address_text) await openMap({ address: client.address_text, type });
    else actions.setShowMapModal(true);
  }

  async function editUsualPayment(): Promise<void> {
    const items = [...paymentChoices, null].map((method) => ({ label: usualPaymentLabel(method) }));
    const place = await chooseDialog({ title: t('howToPay.usuallyPaysBy'), items });
    if (place === null) return;
    const method = paymentChoices[place] ?? null;
    try {
      await saveClientColumns(client.id, { usual_payment_method: method });
      details.updateClient({ usual_payment_method: method });
    } catch {
      toastError(t('client.saveFailed'));
    }
  }

  return (
    <ClientHeaderCard
      {...authority}
      needsNewSetup={needsNewSetup(authority, client) || hasDearSeason || isDeclined}
      client={client}
      userProfile={profile}
      emailBounces={emailBouncesOf(details.jobs, client, getPhoneLocale())}
      nextVisit={page.nextVisit}
      setupLoading={setup.sendingLink}
      linkSentRecently={setup.linkSentRecently}
      onSetupDirectDebit={actions.handleSendPaymentLink}
      onTogglePause={actions.handleTogglePause}
      onMap={() => void navigate()}
      onContactSaved={() => void details.refetch()}
      onComposerClosed={page.reloadMessages}
      {...(isOwnerOrOffice() && {
        onRaiseLimit: isAboveLimit ? () => actions.setEditClientVisible('autopayLimit') : undefined,
        onAddContact: () => actions.setEditClientVisible(true),
        onEditNotes: () => open({ name: 'notes' }),
      })}
      usualPayment={
        hasUsualPayment
          ? {
              label: chosenPaymentLabel(client.usual_payment_method ?? null, paymentChoices),
              onEdit: () => void editUsualPayment(),
            }
          : null
      }
    />
  );
}
