import { act, cleanup, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { __registerDialogHost, type DialogRequest } from '@/core/dialogs';
import type { InvoiceWizardInput, WizardJob, WizardProfile } from '@/invoicing/wizard/engine/types';
import { useInvoiceWizardState } from '@/invoicing/wizard/engine/useInvoiceWizardState';

export const WIZARD_PROFILE: WizardProfile = {
  tzid: 'Australia/Sydney',
  country: 'AU',
  business_name: 'Olive Mows',
  stripe_onboarded: true,
  stripe_account_id: 'acct_olive',
  default_pass_fees: false,
};

/** The invoice wizard's state without its screens. Call it at the top of the file. Questions get a yes. */
export function invoiceWizard() {
  const answer = vi.fn<(question: DialogRequest) => Promise<boolean>>();
  beforeEach(() => __registerDialogHost(answer.mockReset().mockResolvedValue(true)));
  afterEach(cleanup);

  /** Waits until the wizard has loaded, or failed to. */
  async function open(job: WizardJob, fields: Partial<InvoiceWizardInput> = {}) {
    const told = {
      onClose: vi.fn(),
      onInvoiceSent: vi.fn(),
      onInvoiceDelivered: vi.fn(),
      onChargeSuccess: vi.fn(),
    };
    let input: InvoiceWizardInput = {
      visible: true,
      job,
      profile: WIZARD_PROFILE,
      mode: 'send',
      ...told,
      ...fields,
    };
    const { result, rerender } = renderHook(useInvoiceWizardState, { initialProps: input });
    const loaded = () => waitFor(() => expect(result.current.loadingData).toBe(false));
    await loaded();

    async function change(changed: Partial<InvoiceWizardInput>) {
      input = { ...input, ...changed };
      rerender(input);
      await loaded();
    }

    return {
      told,
      change,
      get now() {
        return result.current;
      },
      async reopen(changed: Partial<InvoiceWizardInput> = {}) {
        await change({ visible: false });
        await change({ visible: true, ...changed });
      },
      setPrice(amount: number) {
        const [first, ...others] = result.current.lines;
        act(() => result.current.setLines([{ ...first!, rate: amount, amount }, ...others]));
      },
      /** Such as "upsert done". */
      rows: () => result.current.subSteps.map(({ key, status }) => `${key} ${status}`),
    };
  }

  return { open, answer };
}
