import { fireEvent, screen, waitFor } from '@testing-library/react';

type Name = string | RegExp;
type Place = Pick<typeof screen, 'getByRole'>;

export const button = (name: Name, place: Place = screen) =>
  place.getByRole<HTMLButtonElement>('button', { name });

export const isOff = (name: Name, place?: Place): boolean =>
  button(name, place).getAttribute('aria-disabled') === 'true';

export const press = (name: Name, place?: Place) => fireEvent.click(button(name, place));

/** Chooses an action from the context menu of the item's button. */
export function pressAction(item: Name, action: Name): void {
  fireEvent.contextMenu(button(item));
  press(action);
}

/** Waits for a button that isn't drawn yet, or that is grey until the action before it has ended. */
export async function findAndPress(name: Name): Promise<void> {
  await screen.findByRole('button', { name });
  await waitFor(() => {
    if (isOff(name)) throw new Error(`"${name}" can't be pressed`);
  });
  press(name);
}
