import { useRef, useState } from 'react';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { PageSheet } from '@/app/ui/PageSheet';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { getCurrencySymbol, getTaxConfig } from '@/i18n/tax';
import { chooseJobPhoto } from '@/jobs/photos/pickers';
import { defaultIsCapital } from '@/tax/expenseCategories';
import type { Expense } from '../types';
import { DoneView } from './DoneView';
import { firstTaxCode, typedAmount } from './form';
import { StepAmount } from './steps/StepAmount';
import { StepCategory } from './steps/StepCategory';
import { StepDescription } from './steps/StepDescription';
import { StepExpenseDate } from './steps/StepExpenseDate';
import { StepReceipt } from './steps/StepReceipt';
import { StepTax } from './steps/StepTax';
import { expenseTaxStep, type TaxProfile } from './taxStep';
import { useExpenseForm } from './useExpenseForm';
import { useTaxProfile } from './useTaxProfile';

interface Props {
  visible: boolean;
  /** Null for a new expense. */
  expenseToEdit: Expense | null;
  onClose: () => void;
  /** Expenses may have changed. */
  onSuccess: () => void;
  /** Gets a changed expense as it is stored now. */
  onChanged: (expense: Expense) => void;
}

/** Records an expense in a few steps, or changes one. */
export function AddExpenseModal({ visible, expenseToEdit, ...props }: Props) {
  const editedId = expenseToEdit?.id;
  // Each opening starts a new form, which late results of the last one can't reach.
  const [opening, setOpening] = useState({ visible, editedId, number: 0 });
  if (visible !== opening.visible || (visible && editedId !== opening.editedId)) {
    setOpening({ visible, editedId, number: opening.number + Number(visible) });
  }

  const hasNews = useRef(false);
  const noteTried = useStableCallback(() => {
    if (visible) hasNews.current = true;
    else props.onSuccess(); // the user had left before it ended
  });
  const close = useStableCallback(() => {
    if (hasNews.current) props.onSuccess();
    hasNews.current = false;
    props.onClose();
  });

  return (
    <PageSheet ownHeader reachesEdge visible={visible} title={titleFor(expenseToEdit)} onClose={close}>
      <Editor
        key={opening.number}
        expense={expenseToEdit}
        onTried={noteTried}
        onChanged={props.onChanged}
        onClose={close}
      />
    </PageSheet>
  );
}

const titleFor = (expense: Expense | null) =>
  t(expense ? 'expenses.editExpenseTitle' : 'expenses.logExpenseTitle');

interface EditorProps {
  expense: Expense | null;
  onTried: () => void;
  onChanged: (expense: Expense) => void;
  onClose: () => void;
}

function Editor({ expense, ...props }: EditorProps) {
  const profile = useTaxProfile();
  const [form, setForm] = useState({ expense, number: 0 });
  const addAnother = () => setForm({ expense: null, number: form.number + 1 });
  return (
    <Form key={form.number} expense={form.expense} profile={profile} onAddAnother={addAnother} {...props} />
  );
}

interface FormProps extends EditorProps {
  /** Null if the business's tax settings aren't known. */
  profile: TaxProfile | null;
  onAddAnother: () => void;
}

function Form({ expense, profile, onTried, onChanged, onClose, onAddAnother }: FormProps) {
  const country = profile?.country ?? getCachedCountry();
  const tax = expenseTaxStep(profile);
  const editor = useExpenseForm({ expense, country, hasTax: tax.show, onTried, onChanged });
  const { saved } = editor;
  return (
    <>
      <ModalHeader title={saved ? undefined : titleFor(expense)} onBack={onClose} />
      {saved ? (
        <DoneView {...saved} onDone={onClose} onAddAnother={onAddAnother} />
      ) : (
        <>
          <ProgressBar percent={editor.percent} />
          <CurrentStep editor={editor} profile={profile} country={country} taxLabel={tax.label} />
        </>
      )}
    </>
  );
}

interface StepProps {
  editor: ReturnType<typeof useExpenseForm>;
  profile: TaxProfile | null;
  country: string | null;
  taxLabel: string;
}

function CurrentStep({ editor, profile, country, taxLabel }: StepProps) {
  const { form, change, step, receipt, goTo, goBack } = editor;
  switch (step) {
    case 'receipt':
      return (
        <StepReceipt
          receiptUri={receipt.uri}
          extracting={receipt.isReading}
          onCapture={receipt.capture}
          onSkip={() => goTo('description')}
          onCamera={receipt.takePhoto}
          onGallery={chooseJobPhoto}
        />
      );
    case 'description':
      return (
        <StepDescription
          description={form.description}
          setDescription={(description) => change({ description })}
          vendor={form.vendor}
          setVendor={(vendor) => change({ vendor })}
          onNext={() => goTo('amount')}
          onBack={goBack}
        />
      );
    case 'amount':
      return (
        <StepAmount
          amount={form.amount}
          setAmount={(amount) => change({ amount, taxAmount: null })}
          taxLabel={taxLabel}
          onNext={editor.goToCategory}
          onBack={goBack}
        />
      );
    case 'category':
      return (
        <StepCategory
          country={country}
          selected={form.category}
          suggested={editor.suggested}
          onSelect={editor.chooseCategory}
          onSkip={() => editor.chooseCategory(null)}
          onBack={goBack}
        />
      );
    case 'tax': {
      const { taxRate, taxReclaimable } = getTaxConfig(country, profile?.custom_tax_rate);
      return (
        <StepTax
          taxLabel={taxLabel}
          profileUnknown={!profile}
          basCodes={!!profile && taxReclaimable}
          country={country}
          amount={typedAmount(form.amount) || 0}
          rate={taxRate}
          currencySymbol={getCurrencySymbol(country)}
          initial={{
            code: firstTaxCode(form, country),
            gstAmount: form.taxAmount,
            isCapital: form.isCapital ?? defaultIsCapital(form.category),
          }}
          onSelect={editor.chooseTax}
          onBack={goBack}
        />
      );
    }
    case 'date':
      return (
        <StepExpenseDate
          date={form.date}
          setDate={(date) => change({ date })}
          loading={editor.isSaving}
          onSave={() => void editor.save()}
          onBack={goBack}
        />
      );
  }
}
