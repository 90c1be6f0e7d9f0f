import { ServicesSection } from '../../sections';
import { ServiceModal } from '../../services/ServiceModal';
import { useServicePresets } from '../../services/useServicePresets';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

export function ServicesView() {
  const presets = useServicePresets();
  return (
    <>
      <SettingsGroup>
        <ServicesSection
          services={presets.services}
          onDeleteService={presets.deleteServicePreset}
          onAddServicePress={presets.openNewServiceModal}
          onEditService={presets.openServiceForEdit}
        />
      </SettingsGroup>
      <ServiceModal presets={presets} />
    </>
  );
}
