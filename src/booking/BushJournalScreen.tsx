import { TitledScreen } from '@/app/ui/TitledScreen';

/** No note can be taken yet. */
export const BushJournalScreen = () => <TitledScreen titleKey="bush.title" />;
