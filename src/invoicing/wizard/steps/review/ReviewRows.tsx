/*
 * Puts the rows for the note, the photos and the settings below each other and keeps the name of
 * the open one. Each row gets its state from `stateOf`, so opening one closes the others. The
 * settings row holds the payment details, if there are any, and the tax and fee. It opens by
 * itself when the first `rail` shows that payment still has to be set up.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { PhotosPanel, type PhotosSummary } from '@/jobs/photos/PhotosPanel';
import { needsInvoicePaymentSetup, type PaymentRail, railSaysHowToPay } from '../../../howToPay/rail';
import type { Pricing } from '../pricing';
import { PaymentDetails } from './PaymentDetails';
import { ReviewRow, type RowState } from './ReviewRow';
import { noteReplacesInstructions, photosSubtitle, settingsSubtitle } from './rowTexts';
import { TaxAndFee } from './TaxAndFee';
import type { ReviewMoney, ReviewNote, ReviewPayment, ReviewPhotos } from './types';

type RowName = 'note' | 'photos' | 'settings';

interface Props extends Pick<RowState, 'onOpened'> {
  money: Pricing & ReviewMoney;
  note: ReviewNote;
  photos?: ReviewPhotos | null;
  payment?: ReviewPayment | null;
  businessName?: string | null;
}

/** The note, the photos, and the payment and tax settings. At most one is open. */
export function ReviewRows({ money, note, photos, payment, businessName, onOpened }: Props) {
  // Undefined without `payment`. The settings row then gives no payment warning and holds only the
  // tax and fee.
  const rail = payment?.rail;
  const [openRow, setOpenRow] = useState<RowName | null>(null);
  // Only the first `rail` sets this, so that the row's title and hint don't change while the owner types.
  const [isSetup, setIsSetup] = useState<boolean>();
  // Sets state during the render, which React allows for a component's own state: it renders again
  // before the children are drawn, so the row doesn't appear closed first. The check for undefined
  // stops this from looping. It also covers a `rail` that arrives after the first render; the
  // settings then replace any row that is open. The warning, unlike the title, follows the current
  // `rail`.
  if (rail && isSetup === undefined) {
    const needsSetup = needsInvoicePaymentSetup(rail);
    setIsSetup(needsSetup);
    if (needsSetup) setOpenRow('settings');
  }
  const stateOf = (name: RowName): RowState => ({
    isOpen: openRow === name,
    // A tap on the open row closes it; a tap on another one replaces it.
    onToggle: () => setOpenRow(openRow === name ? null : name),
    onOpened,
  });

  return (
    <View>
      <NoteRow {...stateOf('note')} {...note} rail={rail} />
      {photos ? <PhotosRow {...stateOf('photos')} {...photos} /> : null}
      <ReviewRow
        {...stateOf('settings')}
        icon={isSetup ? 'wallet-outline' : 'options-outline'}
        title={t(isSetup ? 'invoiceWizard.paymentSetupRow' : 'invoiceWizard.advancedRow')}
        subtitle={settingsSubtitle(money, rail)}
        action={t('invoiceWizard.rowChange')}
        warns={rail && !railSaysHowToPay(rail)}
      >
        {payment ? (
          <PaymentDetails
            {...payment}
            country={money.country}
            cardsOff={money.cardsOff}
            businessName={businessName}
            isSetup={!!isSetup}
          />
        ) : null}
        <TaxAndFee {...money} />
      </ReviewRow>
    </View>
  );
}

/**
 * The trimmed text decides whether there is a note and is quoted in the subtitle, while the field
 * gets the text as typed. A note of nothing but spaces counts as none.
 */
function NoteRow({ text, onChange, rail, ...state }: RowState & ReviewNote & { rail?: PaymentRail }) {
  const texts = useTextStyles();
  const title = t('invoiceWizard.noteToClient');
  const written = text.trim();
  return (
    <ReviewRow
      {...state}
      mustBeRead={!!written} // it may come from a visit, with remarks that aren't for the client
      icon="chatbox-outline"
      title={title}
      subtitle={written ? `“${written}”` : t('invoiceWizard.noneYet')}
      action={t(written ? 'common.edit' : 'common.add')}
    >
      <Field
        label={title}
        placeholder={t('invoiceWizard.notePlaceholder')}
        lines={3}
        autoCorrect
        value={text}
        onChangeText={onChange}
      />
      {noteReplacesInstructions(text, rail) ? <Text style={texts.hint}>{t('howToPay.noteHint')}</Text> : null}
    </ReviewRow>
  );
}

/**
 * The summary comes from the panel inside the row. Until the panel has reported, it is undefined,
 * and the subtitle has to do without a count.
 */
function PhotosRow({ target, capInvoiceId, ...state }: RowState & ReviewPhotos) {
  const [summary, setSummary] = useState<PhotosSummary>();
  return (
    <ReviewRow
      {...state}
      keepsBody // the panel loads the photos that the subtitle counts
      icon="camera-outline"
      title={t('invoiceWizard.photosRow')}
      subtitle={photosSubtitle(summary)}
      action={t(state.isOpen ? 'common.close' : 'invoiceWizard.rowView')}
    >
      <PhotosPanel target={target} capInvoiceId={capInvoiceId} onSummary={setSummary} />
    </ReviewRow>
  );
}
