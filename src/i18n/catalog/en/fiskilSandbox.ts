export const fiskilSandbox = {
  notice: 'Test bank data only. These transactions cannot change your invoices or payments.',
  open: 'Australian bank feed · sandbox',
};
