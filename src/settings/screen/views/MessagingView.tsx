import { SERVER_SMS_ENABLED, serverSmsAvailableHere } from '@/messaging/serverSms';
import { ServerSmsSection } from '@/messaging/settings/ServerSmsSection';
import { SettingsGroup } from '../../ui/SettingsGroup';

/** How texts reach clients, and what they say. */
export const MessagingView = () => (
  <SettingsGroup padded>
    {SERVER_SMS_ENABLED ? <ServerSmsSection enabled={serverSmsAvailableHere()} /> : null}
  </SettingsGroup>
);
