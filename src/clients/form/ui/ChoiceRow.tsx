import { chooseDialog } from '@/core/dialogs';
import type { IconName } from '@/app/ui/Icon';
import { FieldButton } from './FieldButton';

interface Props<Choice> {
  title: string;
  icon: IconName;
  /** The present choice, in words. */
  shown: string;
  choices: readonly (Choice | null)[];
  labelOf: (choice: Choice | null) => string;
  onChange: (choice: Choice | null) => void;
}

export function ChoiceRow<Choice>({ title, icon, shown, choices, labelOf, onChange }: Props<Choice>) {
  async function choose(): Promise<void> {
    const place = await chooseDialog({ title, items: choices.map((choice) => ({ label: labelOf(choice) })) });
    if (place !== null) onChange(choices[place] ?? null);
  }
  return <FieldButton icon={icon} text={`${title}: ${shown}`} onPress={choose} />;
}
