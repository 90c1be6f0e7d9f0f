import { chooseDialog } from '@/core/dialogs';
import type { IconName } from '@/app/ui/Icon';
import { FieldButton } from './FieldButton';

interface Props {
  title: string;
  icon: IconName;
  /** The present choice, in words. */
  shown: string;
  choices: readonly (string | null)[];
  labelOf: (choice: string | null) => string;
  onChange: (choice: string | null) => void;
}

export function ChoiceRow({ title, icon, shown, choices, labelOf, onChange }: Props) {
  async function choose(): Promise<void> {
    const place = await chooseDialog({ title, items: choices.map((choice) => ({ label: labelOf(choice) })) });
    if (place !== null) onChange(choices[place] ?? null);
  }
  return <FieldButton icon={icon} text={`${title}: ${shown}`} onPress={choose} />;
}
