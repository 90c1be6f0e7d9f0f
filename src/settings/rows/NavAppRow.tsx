import { useState } from 'react';
import { getDefaultMapApp, MAP_APP_LABELS, type MapApp, setDefaultMapApp } from '@/app/ui/mapLauncher';
import { useLoad } from '@/app/ui/useLoad';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

const CHOICES: (MapApp | null)[] = ['google', 'waze', 'apple', null];

/** In which app this phone opens addresses. Each tap chooses the next one; after the last, the phone asks each time. */
export function NavAppRow() {
  const { data: stored } = useLoad(getDefaultMapApp, []);
  const [tapped, setTapped] = useState<MapApp | null>();
  const app = tapped === undefined ? stored : tapped;
  if (app === undefined) return null;

  function cycle(): void {
    const next = CHOICES[(CHOICES.indexOf(app!) + 1) % CHOICES.length]!;
    setTapped(next);
    setDefaultMapApp(next);
  }

  return (
    <SettingsGroup>
      <SettingRow
        icon="navigate-outline"
        title={t('settings.defaultNavApp')}
        value={app ? MAP_APP_LABELS[app] : t('client.alwaysAsk')}
        onPress={cycle}
      />
    </SettingsGroup>
  );
}
