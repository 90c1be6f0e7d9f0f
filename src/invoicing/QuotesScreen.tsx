import { TitledScreen } from '@/app/ui/TitledScreen';

/** The quotes aren't listed yet. */
export const QuotesScreen = () => <TitledScreen titleKey="quotes.title" />;
