import { Fragment, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View, type ViewInstance } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView, type ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { PageSheet } from '@/app/ui/PageSheet';
import { Spacing } from '@/app/ui/theme';
import { isOwnerOrOffice } from '@/core/identity';
import { logger, VIEW } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { FormGuideCard } from '@/app/firstRun/guide';
import { type ClientSave, useAddClientSave } from '../saving/useAddClientSave';
import type { SavedClient } from '../types';
import { AddressSection, MapTip } from './ui/AddressSection';
import { ContactImport } from './ui/ContactImport';
import { DetailsSection, DetailsToggle } from './ui/DetailsSection';
import { EmailSection } from './ui/EmailSection';
import { FormField } from './ui/FormField';
import { PhoneList } from './ui/PhoneList';
import { PreferredDay } from './ui/PreferredDay';
import { PropertiesBox } from './ui/PropertiesBox';
import { type ClientFormOptions, useAddClientForm } from './useAddClientForm';
import { useInvoiceChoices } from './useInvoiceChoices';

interface Props extends ClientFormOptions {
  onClose: () => void;
  /** Called after an edit too, before `onClose`. */
  onClientAdded: (client: SavedClient) => void;
  /** Opens the form on the AutoPay limit. */
  opensOnLimit?: boolean;
  /** If given, the form shows the first-job guide's card. */
  onSkipGuide?: () => void;
}

/** The form that adds or edits a client. */
export function AddClientModal(props: Props) {
  const { isVisible, clientToEdit, onClose, onClientAdded, opensOnLimit, onSkipGuide } = props;
  useViewLog(props);
  const form = useAddClientForm(props);
  const { opening, values, change } = form;
  const choices = useInvoiceChoices(opening, isVisible);
  const save = useAddClientSave({ ...form, ...choices, onClientAdded, onClose });
  const [showsDetails, setShowsDetails] = useDetails(!!clientToEdit, save);
  const scroll = useRef<ScrollHandle>(null);
  const details = useRef<ViewInstance>(null);
  const wereDetailsShown = useRef(showsDetails);

  /** Scrolls to the details when they open, as they begin below the screen's edge. */
  function onDetailsLayout(): void {
    if (showsDetails && !wereDetailsShown.current) scroll.current?.show(details.current);
    wereDetailsShown.current = showsDetails;
  }

  return (
    <PageSheet
      isFullScreen
      visible={isVisible}
      title={t(form.isEdit ? 'clientForm.edit' : 'clientForm.new')}
      backLabel={t('common.cancel')}
      action={
        <LinkButton
          label={t('common.save')}
          isIncomplete={!form.canSave}
          busy={form.saving}
          onPress={() => void save.handleSave()}
          style={styles.save}
        />
      }
      onShow={form.onShown}
      onClose={onClose}
    >
      <Fragment key={opening.clientId}>
        {onSkipGuide ? (
          <FormGuideCard
            title={t('firstRun.clientTitle')}
            body={t('firstRun.clientBody')}
            onSkip={onSkipGuide}
          />
        ) : null}
        <InlineError variant="banner" message={save.saveError} />
        <KeyboardSafeScrollView ref={scroll}>
          <View style={styles.form}>
            <ContactImport form={form} />
            <FormField
              label={t('clientForm.name')}
              placeholder={t('clientForm.namePlaceholder')}
              hint={t('clientForm.nameHint')}
              autoCapitalize="words"
              value={values.name}
              problem={save.nameError ? save.problem : null}
              onChangeText={(name) => change({ name })}
            />
            <AddressSection form={form} />
            {form.isEdit && isOwnerOrOffice() && isVisible ? <PropertiesBox form={form} /> : null}
            <PreferredDay day={values.preferredDay} onChange={(preferredDay) => change({ preferredDay })} />
            <PhoneList
              phones={values.phones}
              country={form.operatorCountry}
              onChange={(phones) => change({ phones })}
            />
            <EmailSection
              email={values.email}
              problem={save.emailError ? save.problem : null}
              onChange={(email) => change({ email })}
            />
            <View ref={details} onLayout={onDetailsLayout} style={styles.details}>
              <DetailsToggle isOpen={showsDetails} onToggle={() => setShowsDetails(!showsDetails)} />
              {showsDetails ? <DetailsSection {...{ form, save, choices, opensOnLimit }} /> : null}
            </View>
            <MapTip values={values} />
          </View>
        </KeyboardSafeScrollView>
      </Fragment>
    </PageSheet>
  );
}

/** Whether the details are open. They open if one of their fields shows an error. */
function useDetails(isOpenAtFirst: boolean, { problem, ccEmailError, taxRateError }: ClientSave) {
  const [isOpen, setIsOpen] = useState(isOpenAtFirst);
  const [seen, setSeen] = useState(problem);
  if (seen !== problem) {
    setSeen(problem);
    if (ccEmailError || taxRateError) setIsOpen(true);
  }
  return [isOpen, setIsOpen] as const;
}

function useViewLog({ isVisible, clientToEdit, autoOpenImport }: Props): void {
  const logOpening = useEffectEvent(() =>
    logger.view(VIEW.addClient, { isEdit: !!clientToEdit, autoOpenImport: !!autoOpenImport }),
  );
  useEffect(() => {
    if (!isVisible) return;
    logOpening();
    return () => logger.viewEnd(VIEW.addClient);
  }, [isVisible]);
}

const styles = StyleSheet.create({
  form: { gap: Spacing.lg, padding: Spacing.md },
  details: { gap: Spacing.lg },
  save: { justifyContent: 'flex-end' },
});
