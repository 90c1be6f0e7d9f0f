import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { expect, vi } from 'vitest';
import { PropertyEditorModal } from '@/clients/properties/PropertyEditorModal';
import { findAndPress } from './taps.ts';

type Props = Partial<ComponentProps<typeof PropertyEditorModal>>;

export const fill = async (name: string, value: string) =>
  fireEvent.change(await screen.findByRole('textbox', { name }), { target: { value } });

/** Gives the editor new objects at each render, as its callers do. */
export function openEditor(first: Props & { clientId: string }) {
  const calls = { onSaved: vi.fn(), onClose: vi.fn() };
  const modal = (props: Props) => (
    <PropertyEditorModal
      visible
      biasLocation={{ lat: -33.9, lng: 151.17 }}
      {...calls}
      {...structuredClone(first)}
      {...props}
    />
  );
  const { rerender } = render(modal({}));
  return {
    ...calls,
    redraw: (props: Props = {}) => rerender(modal(props)),
    /** Saves, and waits until it asks to be closed. */
    save: async () => {
      calls.onClose.mockClear();
      await findAndPress('Save');
      await waitFor(() => expect(calls.onClose).toHaveBeenCalledOnce());
    },
  };
}
