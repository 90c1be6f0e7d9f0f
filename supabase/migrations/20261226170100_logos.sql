-- Invoices and mails show the logo to clients, who aren't signed in.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
  values ('logos', 'logos', true, 10485760, array['image/jpeg']);
create policy "owner keeps the logo" on storage.objects using (
  bucket_id = 'logos' and split_part(name, '/', 1) = any (array(select private.owner_of()::text))
);
