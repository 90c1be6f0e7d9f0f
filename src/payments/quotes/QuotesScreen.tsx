import { TitledScreen } from '@/app/header/TitledScreen';

/** The quotes aren't listed yet. */
export const QuotesScreen = () => <TitledScreen titleKey="quotes.title" />;
