import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { Spacing } from '@/app/ui/theme';
import { FieldButton } from '@/clients/form/ui/FieldButton';
import { useLanguage } from '@/i18n/language';
import { getPhonePlaceholder } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { type FormProps, Labelled, ProfileField } from '../ui/fields';
import { CountrySetting } from './CountrySetting';

interface Props extends FormProps {
  setAddressModalVisible: (isVisible: boolean) => void;
  businessNameError: string | null;
  emailError: string | null;
}

/** Who the business is, and where it starts the day. */
export const ProfileSection = memo(function ProfileSection(props: Props) {
  const { setAddressModalVisible, businessNameError, emailError, ...form } = props;
  useLanguage();
  const { home_address, country } = form.profile;
  return (
    <View style={styles.section}>
      <Labelled label={t('settings.profileFullName')}>
        <ProfileField
          {...form}
          name="full_name"
          label={t('settings.profileFullName')}
          placeholder={t('settings.profileFullNamePlaceholder')}
        />
      </Labelled>
      <Labelled label={t('onboarding.businessName')}>
        <ProfileField
          {...form}
          name="business_name"
          label={t('onboarding.businessName')}
          placeholder={t('settings.profileBusinessNamePlaceholder')}
          isWrong={!!businessNameError}
        />
        <InlineError message={businessNameError} />
      </Labelled>
      <Labelled label={t('onboarding.phone')}>
        <ProfileField
          {...form}
          name="phone"
          label={t('onboarding.phone')}
          placeholder={getPhonePlaceholder(country)}
          inputMode="tel"
        />
      </Labelled>
      <Labelled label={t('settings.profileEmail')}>
        <ProfileField
          {...form}
          name="email"
          label={t('settings.profileEmail')}
          placeholder="name@example.com"
          inputMode="email"
          autoCapitalize="none"
          isWrong={!!emailError}
        />
        <InlineError message={emailError} />
      </Labelled>
      <Labelled label={t('settings.profileHomeAddress')}>
        <FieldButton
          icon="search"
          text={home_address || t('settings.profileSearchAddressFallback')}
          isEmpty={!home_address}
          onPress={() => setAddressModalVisible(true)}
        />
      </Labelled>
      <CountrySetting country={country} setProfile={form.setProfile} />
    </View>
  );
});

const styles = StyleSheet.create({ section: { gap: Spacing.md } });
