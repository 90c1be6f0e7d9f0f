import { TitledScreen } from '@/app/header/TitledScreen';

/** The bank's payments aren't shown yet. */
export const BankFeedScreen = () => <TitledScreen titleKey="bankFeed.title" />;
