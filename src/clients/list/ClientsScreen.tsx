import { TitledScreen } from '@/app/ui/TitledScreen';

/** The clients aren't listed yet. */
export const ClientsScreen = () => <TitledScreen titleKey="clients.title" />;
