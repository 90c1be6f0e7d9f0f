-- Invoices and mails show the logo to clients, who aren't signed in. Each business has one file of a megabyte
-- at most.
insert into storage.buckets (id, name, public, file_size_limit, allowed_mime_types)
  values ('logos', 'logos', true, 1048576, array['image/jpeg', 'image/png']);
create policy "owner keeps the logo" on storage.objects using (
  bucket_id = 'logos' and name = any (array(select private.owner_of() || '/logo.jpg'))
);
