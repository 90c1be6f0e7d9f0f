import { TitledScreen } from '@/app/ui/TitledScreen';

/** The client isn't shown yet. */
export const ClientDetailsScreen = () => <TitledScreen titleKey="clients.title" />;
