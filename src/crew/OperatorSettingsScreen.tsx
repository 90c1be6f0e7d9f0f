import { PlainSettings } from '@/settings/SettingsScreen';

/** The language and sign-out of crew and office members. */
export const OperatorSettingsScreen = () => <PlainSettings source="operator_settings" />;
