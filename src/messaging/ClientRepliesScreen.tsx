import { TitledScreen } from '@/app/ui/TitledScreen';

/** Clients can't text back yet. */
export const ClientRepliesScreen = () => <TitledScreen titleKey="clientReplies.title" />;
