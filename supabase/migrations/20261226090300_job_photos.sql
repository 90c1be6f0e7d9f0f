-- Photos of visits and invoices, in the bucket `job-photos`
create table job_photos (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  job_id uuid,
  invoice_id uuid,
  uploaded_by uuid not null,
  storage_path text not null unique,
  shared_with_client boolean not null default false,
  created_at timestamptz not null default now(),
  check (num_nonnulls(job_id, invoice_id) = 1),
  -- Only the business's own files: the invoice's page shows any file at this path.
  check (starts_with(storage_path, business_id::text || '/')),
  constraint job_photos_job_id_fkey
    foreign key (job_id, business_id) references jobs (id, user_id) deferrable,
  constraint job_photos_invoice_id_fkey
    foreign key (invoice_id, business_id) references invoices (id, user_id) deferrable
);
create index on job_photos (business_id);
create index on job_photos (job_id);
create index on job_photos (invoice_id);

-- The policies below don't check whether the photo's job is stored yet. If it isn't, the foreign key refuses
-- the photo, and the phone tries again later. If a policy refused it, the phone would give up.
select private.protect('job_photos',
  added => '{id, business_id, job_id, invoice_id, uploaded_by, storage_path, shared_with_client}',
  changed => '{shared_with_client}');
create policy "members read" on job_photos for select
  using (business_id = any (array(select private.member_of())));
create policy "members add as themselves" on job_photos for insert with check (
  business_id = any (array(select private.member_of())) and uploaded_by = (select auth.uid())
);
create policy "members switch sharing" on job_photos for update
  using (business_id = any (array(select private.member_of())));
create policy "owner deletes" on job_photos for delete
  using (business_id = any (array(select private.owner_of())));

/** An invoice shows at most 20 photos, its visits' included. Visits without an invoice have no limit. */
create function private.limit_invoice_photos() returns trigger
  language plpgsql security definer set search_path = '' as $$
declare
  -- The foreign keys are checked after this trigger, so the ids may still be another business's.
  shown_on uuid := coalesce(
    (select id from public.invoices where id = new.invoice_id and user_id = new.business_id),
    (select coalesce(invoice_id, bill_to_invoice_id) from public.jobs
      where id = new.job_id and user_id = new.business_id));
begin
  -- Add one photo at a time, or two phones could both add the 20th.
  perform pg_advisory_xact_lock(hashtextextended('photos of ' || shown_on, 0));
  if (
    select count(*) from public.job_photos
    where (invoice_id = shown_on or job_id = any (array(select id from public.jobs
        where invoice_id = shown_on or invoice_id is null and bill_to_invoice_id = shown_on and not archived)))
      and shared_with_client and id <> new.id
  ) >= 20 then
    raise exception 'invoice_photo_limit_reached';
  end if;
  return new;
end $$;
create trigger job_photos_limit before insert or update of shared_with_client on job_photos
  for each row when (new.shared_with_client) execute function private.limit_invoice_photos();

insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
  values ('job-photos', 'job-photos', false, 10485760, array['image/jpeg']);

-- The first folder in a file's path is the id of its business.
create policy "members read job photos" on storage.objects for select using (
  bucket_id = 'job-photos' and split_part(name, '/', 1) = any (array(select private.member_of()::text))
);
create policy "members add job photos" on storage.objects for insert with check (
  bucket_id = 'job-photos' and split_part(name, '/', 1) = any (array(select private.member_of()::text))
);
-- A member who replaces a file becomes its owner, and could then move or remove it.
create policy "owner replaces job photos, others their own" on storage.objects for update using (
  bucket_id = 'job-photos' and (
    split_part(name, '/', 1) = any (array(select private.owner_of()::text))
    or split_part(name, '/', 1) = any (array(select private.member_of()::text))
      and owner_id = (select auth.uid())::text
  )
);
create policy "owner removes job photos" on storage.objects for delete using (
  bucket_id = 'job-photos' and split_part(name, '/', 1) = any (array(select private.owner_of()::text))
);
create policy "members remove what they added for no photo" on storage.objects for delete using (
  bucket_id = 'job-photos' and split_part(name, '/', 1) = any (array(select private.member_of()::text))
  and owner_id = (select auth.uid())::text
  and not exists (select from public.job_photos where storage_path = name)
);
