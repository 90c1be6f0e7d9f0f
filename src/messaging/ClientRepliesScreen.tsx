import { TitledScreen } from '@/app/header/TitledScreen';

/** Clients can't text back yet. */
export const ClientRepliesScreen = () => <TitledScreen titleKey="clientReplies.title" />;
