import { TitledScreen } from '@/app/ui/TitledScreen';

/** No account can be made here yet. */
export const SignUpScreen = () => <TitledScreen beforeApp titleKey="auth.createAccount" />;
