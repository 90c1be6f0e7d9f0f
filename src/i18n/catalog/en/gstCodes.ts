export const gstCodes = {
  claimedHint: 'A receipt or invoice with {tax} in the price. You claim it back.',
  excluded: 'Not on the BAS',
  excludedHint: 'Wages, super, fines.',
  exemptHint: 'Exempt or zero-rated, such as bank fees and interest.',
  gst: '{tax} included',
  gst_free: 'No {tax}',
  gst_freeHint: '{tax}-free or input taxed: bank fees, interest, council charges, basic food.',
  gstHint: 'A tax invoice with {tax} in the price. Claimed at 1B.',
  input_taxed: 'Input taxed',
  input_taxedHint: 'Bank fees and interest. No credit.',
  notOnReturn: 'Not on the {tax} return',
  notOnReturnHint: 'Wages, fines.',
};
