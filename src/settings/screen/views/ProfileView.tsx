import { useState } from 'react';
import { AddressSearchModal } from '@/clients/address/AddressSearchModal';
import { t } from '@/i18n/messages';
import { ProfileSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useSettingsStore } from '../useSettingsStore';

export function ProfileView() {
  const { store, settings } = useSettingsStore();
  const { profile, errors } = settings;
  const [isSearching, setIsSearching] = useState(false);
  return (
    <>
      <SettingsGroup padded>
        <ProfileSection
          profile={profile}
          setProfile={store.editProfile}
          setAddressModalVisible={setIsSearching}
          businessNameError={errors.business_name ? t(errors.business_name) : null}
          emailError={errors.email ? t(errors.email) : null}
        />
      </SettingsGroup>
      <AddressSearchModal
        visible={isSearching}
        country={profile.country}
        onSelect={({ address, lat, lng }) => {
          store.editProfile((old) => ({ ...old, home_address: address, home_lat: lat, home_lng: lng }));
          setIsSearching(false);
        }}
        onClose={() => setIsSearching(false)}
      />
    </>
  );
}
