-- Service agreements that clients sign on the web, and the bucket `contract-documents` of a business's own
-- PDFs.

create table contracts (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null references profiles on delete cascade deferrable,
  client_id uuid not null,
  seasonal_plan_id uuid,
  origin_quote_id uuid,
  source text not null check (source in ('template', 'upload')),
  status text not null default 'draft' check (status in ('draft', 'sent', 'signed', 'cancelled')),
  title text not null,
  terms json,
  document_path text,
  document_name text,
  share_token text not null default encode(extensions.gen_random_bytes(16), 'hex') unique,
  -- What the client reads and accepts. It is kept as it was sent.
  frozen_at timestamptz,
  rendered json,
  rendered_sha256 text,
  sent_at timestamptz,
  sent_via text,
  last_sent_at timestamptz,
  send_count integer not null default 0,
  viewed_at timestamptz,
  signed_at timestamptz,
  -- The business's time zone when the client signed. The client's page shows the contract's days in this
  -- zone, even if the business moves later.
  signed_zone text,
  signed_name text,
  signed_ip text,
  signed_user_agent text,
  cooling_off_ends_at timestamptz,
  cooling_off_deadline date,
  cancellation_notice json,
  cancelled_at timestamptz,
  cancelled_by text check (cancelled_by in ('operator', 'client')),
  effective_end_date date,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, user_id),
  check ((source = 'upload') = (document_path is not null)),
  -- The contract's page shows whatever file is at this path. "BUSINESS/contracts/../../" would lead to any
  -- other document.
  check (document_path ~ ('^' || user_id || '/contracts/[\w-]+\.pdf$')),
  constraint contracts_client_id_fkey
    foreign key (client_id, user_id) references clients (id, user_id) deferrable,
  constraint contracts_seasonal_plan_id_fkey
    foreign key (seasonal_plan_id, user_id) references seasonal_plans (id, user_id) deferrable,
  constraint contracts_origin_quote_id_fkey
    foreign key (origin_quote_id, user_id) references invoices (id, user_id) deferrable
);
create index on contracts (user_id);
create index on contracts (client_id);
create index on contracts (seasonal_plan_id) where seasonal_plan_id is not null;
create index on contracts (origin_quote_id) where origin_quote_id is not null;
create index on contracts (document_path) where document_path is not null;

-- Members write drafts. After that, only the server changes a contract.
select private.protect('contracts',
  added => '{
    id, user_id, client_id, seasonal_plan_id, origin_quote_id, source, title, terms, document_path, document_name}',
  changed => '{seasonal_plan_id, origin_quote_id, title, terms}');
create policy "staff read" on contracts for select using (user_id = any (array(select private.staff_of())));
create policy "staff draft" on contracts for insert with check (user_id = any (array(select private.staff_of())));
create policy "staff change drafts" on contracts for update
  using (status = 'draft' and user_id = any (array(select private.staff_of())));
create policy "staff delete drafts" on contracts for delete
  using (status = 'draft' and user_id = any (array(select private.staff_of())));

create trigger contracts_version before update on contracts
  for each row execute function private.set_version();

-- Write the client's invoice drafts again, as no card fee is added to a signed price.
create trigger contracts_drafts_renewed after update of status on contracts
  for each row when (new.status = 'signed' and old.status <> 'signed')
  execute function private.renew_drafts('client_id', 'client_id');

create table contract_events (
  id bigint generated always as identity primary key,
  contract_id uuid not null references contracts on delete cascade deferrable,
  kind text not null,
  channel text,
  detail json not null default '{}',
  -- With `now()`, all events of one change would have the same time, and no order.
  created_at timestamptz not null default clock_timestamp()
);
create index on contract_events (contract_id, created_at);

select private.protect('contract_events');
create policy "staff read" on contract_events for select
  using (exists (select from contracts where id = contract_id));

/**
 * The season that a contract is about, also if it was written for the season's offer. Null for other work.
 */
create function private.season_of(contract public.contracts) returns uuid
  language sql stable set search_path = '' as $$
  select coalesce(contract.seasonal_plan_id,
    (select id from public.seasonal_plans where origin_quote_id = contract.origin_quote_id))
$$;

/**
 * Whether the invoice is for work under a contract that its client has cancelled in time. If so, the client
 * doesn't owe the invoice.
 */
create function private.is_called_off(invoice public.invoices) returns boolean
  language sql stable set search_path = '' as $$
  select exists (
    select from public.contracts contract
    cross join lateral private.season_of(contract) season
    cross join private.zone_of(contract.user_id) zone
    where contract.client_id = invoice.client_id and contract.cancelled_by = 'client'
      and case when season is null
        -- A contract without a season isn't linked to visits, so its dates decide.
        then coalesce(invoice.service_date, invoice.issue_date)::text
          between least(contract.terms ->> 'startDate', (contract.signed_at at time zone zone)::date::text)
            and (contract.cancelled_at at time zone zone)::date::text
        else season = invoice.seasonal_plan_id
          or exists (select from public.jobs where invoice_id = invoice.id and seasonal_plan_id = season) end)
$$;

/** The invoices that clients should have paid before `p_day`. Refused charges are reported elsewhere. */
create function overdue_invoices(p_business_id uuid, p_day date) returns setof invoices
  language sql stable set search_path = '' as $$
  select * from public.invoices invoice
  where user_id = p_business_id and status = 'sent' and private.is_overdue(invoice, p_day)
    and not private.is_called_off(invoice)
$$;

/** Whether the business can write contracts: their terms follow the rules of the United States. */
create function contracts_available() returns boolean
  language sql stable set search_path = '' as $$
  select exists (
    select from public.profiles where id = any (array(select private.staff_of())) and country = 'US'
  )
$$;

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
  values ('contract-documents', 'contract-documents', false, 10485760, array['application/pdf']);

-- A path is BUSINESS/contracts/NAME.pdf. Nobody can replace a document that was sent, as the client may have
-- accepted it.
create policy "staff read contract documents" on storage.objects for select using (
  bucket_id = 'contract-documents' and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
);
create policy "staff add contract documents" on storage.objects for insert with check (
  bucket_id = 'contract-documents' and split_part(name, '/', 2) = 'contracts'
  and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
);
create policy "staff remove documents of no sent contract" on storage.objects for delete using (
  bucket_id = 'contract-documents' and split_part(name, '/', 1) = any (array(select private.staff_of()::text))
  and not exists (select from contracts where document_path = name and status <> 'draft')
);

/**
 * The storage asks the policies only when an upload begins, or when somebody gets leave to upload later. When the
 * upload ends, its file replaces whatever is at its path by then.
 */
create function private.keep_sent_document() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  if old.version <> new.version
    and exists (select from public.contracts where document_path = old.name and status <> 'draft') then
    raise exception 'The document of a sent contract stays as it is' using errcode = '42501';
  end if;
  return new;
end $$;
-- The condition doesn't name `version`: while a trigger's condition names a column, the host can't change its type.
create trigger contract_documents_kept before update on storage.objects
  for each row when (old.bucket_id = 'contract-documents') execute function private.keep_sent_document();
