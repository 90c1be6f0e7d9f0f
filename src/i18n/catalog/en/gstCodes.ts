export const gstCodes = {
  excluded: 'Not on the BAS',
  excludedHint: 'Wages, super, fines, private spending.',
  gst: '{tax} included',
  gst_free: 'No {tax}',
  gst_freeHint: '{tax}-free or input taxed: bank fees, interest, council charges, basic food.',
  gstHint: 'A tax invoice with {tax} in the price. Claimed at 1B.',
  input_taxed: 'Input taxed',
  input_taxedHint: 'Bank fees and interest. No credit.',
};
