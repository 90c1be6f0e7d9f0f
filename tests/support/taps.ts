import { fireEvent, screen } from '@testing-library/react';

type Name = string | RegExp;
type Place = Pick<typeof screen, 'getByRole'>;

export const button = (name: Name, place: Place = screen) =>
  place.getByRole<HTMLButtonElement>('button', { name });

export const isOff = (name: Name, place?: Place): boolean =>
  button(name, place).getAttribute('aria-disabled') === 'true';

export const press = (name: Name, place?: Place) => fireEvent.click(button(name, place));

/** Waits for a button that isn't drawn yet. */
export const findAndPress = async (name: Name) =>
  fireEvent.click(await screen.findByRole('button', { name }));
