import { TitledScreen } from '@/app/ui/TitledScreen';

/** No e-mail can be written here yet. */
export const BulkEmailScreen = () => <TitledScreen titleKey="bulkEmail.title" />;
