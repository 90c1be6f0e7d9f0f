import { fireEvent, screen } from '@testing-library/react';

export const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });

export const type = (name: string, value: string) => fireEvent.change(field(name), { target: { value } });
