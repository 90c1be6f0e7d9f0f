import { useContext, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { isAdmin } from '@/core/identity';
import { logger, VIEW } from '@/core/logging/logger';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { FirstJobGuideCard } from '@/onboarding/guide';
import { ModalLayer } from '@/platform/layers';
import { type ClientSave, useAddClientSave } from '../saving/useAddClientSave';
import type { SavedClient } from '../types';
import { AddressSection, MapTip } from './ui/AddressSection';
import { ContactImport } from './ui/ContactImport';
import { DetailsSection, DetailsToggle } from './ui/DetailsSection';
import { EmailSection } from './ui/EmailSection';
import { FormField } from './ui/FormField';
import { FormHeader } from './ui/FormHeader';
import { PhoneList } from './ui/PhoneList';
import { PreferredDay } from './ui/PreferredDay';
import { PropertiesBox } from './ui/PropertiesBox';
import { type FormInput, useAddClientForm } from './useAddClientForm';
import { useInvoiceChoices } from './useInvoiceChoices';

interface Props extends FormInput {
  onClose: () => void;
  /** After an edit too, and before `onClose`. */
  onClientAdded: (client: SavedClient) => void;
  /** With it the form shows the first-job guide's card. */
  onSkipGuide?: () => void;
}

/** Where a client is added or edited. */
export function AddClientModal(props: Props) {
  const { isVisible, clientToEdit, onClose, onClientAdded, onSkipGuide } = props;
  useLanguage();
  useViewLog(props);
  const styles = useThemedStyles(makeStyles);
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  const form = useAddClientForm(props);
  const { opening, values, change } = form;
  const choices = useInvoiceChoices(opening, isVisible);
  const save = useAddClientSave({ ...form, ...choices, onClientAdded, onClose });
  const [showsDetails, setShowsDetails] = useDetails(!!clientToEdit, save);
  const title = t(form.isEdit ? 'clientForm.edit' : 'clientForm.new');

  return (
    <ModalLayer
      visible={isVisible}
      animationType="slide"
      aria-label={title}
      onShow={form.onShown}
      onRequestClose={onClose}
    >
      <KeyboardSafeView key={opening.clientId} style={styles.screen}>
        <FormHeader
          title={title}
          saving={form.saving}
          canSave={form.canSave}
          onCancel={onClose}
          onSave={save.handleSave}
        />
        {onSkipGuide ? (
          <View style={styles.guide}>
            <FirstJobGuideCard
              title={t('firstRun.clientTitle')}
              body={t('firstRun.clientBody')}
              onSkip={onSkipGuide}
            />
          </View>
        ) : null}
        <InlineError variant="banner" message={save.saveError} />
        <KeyboardSafeScrollView contentContainerStyle={{ paddingBottom: bottomInset + Spacing.xl }}>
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
            {form.isEdit && isAdmin() && isVisible ? <PropertiesBox form={form} /> : null}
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
            <DetailsToggle isOpen={showsDetails} onToggle={() => setShowsDetails(!showsDetails)} />
            {showsDetails ? <DetailsSection form={form} save={save} choices={choices} /> : null}
            <MapTip values={values} />
          </View>
        </KeyboardSafeScrollView>
      </KeyboardSafeView>
    </ModalLayer>
  );
}

/** Whether the details are open. They open for a message that would hide in them. */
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

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { backgroundColor: colors.bgCard },
    guide: { paddingHorizontal: Spacing.md, paddingVertical: Spacing.sm },
    form: { gap: Spacing.lg, padding: Spacing.md },
  });
