-- What a business spends, and the bucket `expense-receipts` of its receipts

create table expenses (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  description text,
  vendor text,
  category text,
  category_source text,
  source text,
  amount numeric(12, 2),
  gst_included boolean not null default false,
  gst_code text,
  gst_amount numeric(12, 2),
  is_capital boolean not null default false,
  date_incurred date not null,
  -- The path in the bucket
  receipt_url text,
  -- The expense is held for review, and counts nowhere until a member accepts it.
  needs_review boolean,
  -- Expenses with the same `email_id` may be one purchase, such as the text and the attachment of an e-mail.
  email_id text,
  created_at timestamptz not null default now()
);
create index on expenses (user_id, date_incurred);
-- An e-mail often has the same purchase in its text and in an attached invoice. Only one may count. The app
-- looks for the name of this index in the error.
create unique index expenses_one_counted_email_uniq on expenses (user_id, email_id) where needs_review is not true;

select private.protect('expenses',
  '{
    id, user_id, description, vendor, category, category_source, source, amount, gst_included, gst_code, gst_amount,
    is_capital, date_incurred, receipt_url, needs_review}');
create policy "staff" on expenses to authenticated using (user_id = any (array(select private.staff_of())));

insert into storage.buckets (id, name, public, file_size_limit)
  values ('expense-receipts', 'expense-receipts', false, 10485760);

-- The first folder of a path is the business's id.
create policy "staff read expense receipts" on storage.objects for select using (
  bucket_id = 'expense-receipts' and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
);
create policy "staff add expense receipts" on storage.objects for insert with check (
  bucket_id = 'expense-receipts' and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
);
create policy "staff remove expense receipts" on storage.objects for delete using (
  bucket_id = 'expense-receipts' and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
);
