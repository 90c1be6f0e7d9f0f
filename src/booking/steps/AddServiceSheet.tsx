import type { NewService } from './services';

interface Props {
  visible: boolean;
  title: string;
  /** What the name is at each opening. */
  name: string;
  /** Said to who saves without a name. */
  nameMissing: string;
  /** Adds it, and closes the sheet when that worked. Answers what the sheet should say went wrong, if anything. */
  onSave: (service: NewService) => Promise<string | void>;
  onClose: () => void;
}

/** Asks for a service that the business's list lacks. */
export const AddServiceSheet = (_props: Props) => null;
