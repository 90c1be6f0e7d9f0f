import { TitledScreen } from '@/app/ui/TitledScreen';

interface Props {
  /** The user has a new password. */
  onComplete: () => void;
}

/** No password can be set here yet. */
export const ResetPasswordScreen = (_props: Props) => <TitledScreen beforeApp titleKey="auth.setNewPassword" />;
