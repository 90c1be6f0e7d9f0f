-- What is new in the app: short notes that we publish in each region
create table app_updates (
  id uuid primary key default gen_random_uuid(),
  title text not null,
  body text not null,
  cta_label text,
  cta_url text,
  published_at timestamptz not null default now(),
  is_active boolean not null default false
);

select private.protect('app_updates');
create policy "everybody reads active notes" on app_updates for select using (is_active);

-- The Android app for phones without a store. We upload it by hand, and only the file in the Australian
-- region is linked.
insert into storage.buckets (id, name, public) values ('App_Download', 'App_Download', true);
