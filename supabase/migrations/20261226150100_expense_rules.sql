-- Which category a business gives to what it buys at a store
create table expense_rules (
  id uuid primary key default gen_random_uuid(),
  business_id uuid not null references profiles on delete cascade deferrable,
  vendor_key text not null,
  category text not null,
  times_confirmed integer not null default 1,
  unique (business_id, vendor_key)
);

select private.protect('expense_rules');
create policy "staff read" on expense_rules for select
  using (business_id = any (array(select private.staff_of())));
create policy "staff delete" on expense_rules for delete
  using (business_id = any (array(select private.staff_of())));

/** A store's name in a form for comparing; null if it is empty. */
create function private.vendor_key(vendor text) returns text
  language sql immutable set search_path = '' as $$
  select nullif(lower(trim(regexp_replace(left(vendor, 200), '\s+', ' ', 'g'))), '')
$$;

/** Stores the category that a member gives to a purchase, for the next ones at that store. */
create function private.learn_expense_rule() returns trigger
  language plpgsql security definer set search_path = '' as $$
begin
  insert into public.expense_rules as known (business_id, vendor_key, category)
    values (new.user_id, private.vendor_key(new.vendor), new.category)
    on conflict (business_id, vendor_key) do update set
      category = excluded.category,
      times_confirmed = case when known.category = excluded.category then known.times_confirmed + 1 else 1 end;
  return null;
end $$;
create trigger expenses_rule_of_new after insert on expenses for each row
  when (new.category_source = 'user' and new.category is not null and private.vendor_key(new.vendor) is not null)
  execute function private.learn_expense_rule();
-- Phones save an expense again after a lost answer. So learn only if the category, its source or the store
-- has changed.
create trigger expenses_rule_of_changed after update on expenses for each row
  when (new.category_source = 'user' and new.category is not null and private.vendor_key(new.vendor) is not null
    and (new.category, new.category_source, private.vendor_key(new.vendor))
      is distinct from (old.category, old.category_source, private.vendor_key(old.vendor)))
  execute function private.learn_expense_rule();

/**
 * The category of what most gardeners buy at a well-known store. The first words of the store's name decide.
 */
create function private.usual_category(vendor_key text) returns text
  language sql immutable set search_path = '' as $$
  select category
  from (values
    ('supplies', array['bunnings', 'mitre 10', 'home depot', 'the home depot', 'lowe''s', 'lowes', 'ace hardware',
      'tractor supply', 'siteone', 'b&q', 'wickes', 'screwfix', 'toolstation', 'travis perkins']),
    ('equipment', array['total tools', 'sydney tools', 'stihl shop', 'harbor freight', 'northern tool']),
    ('equipment_hire', array['kennards hire', 'coates', 'sunbelt rentals', 'united rentals', 'hss hire', 'speedy hire']),
    ('vehicle', array['bp', 'shell', 'ampol', 'caltex', 'mobil', 'esso', 'exxon', 'chevron', 'texaco', 'repco',
      'supercheap auto', 'autozone', 'halfords']),
    ('phone', array['telstra', 'optus', 'vodafone', 'verizon', 'at&t', 't-mobile', 'bt', 'ee', 'o2']),
    ('advertising', array['google ads', 'facebook ads', 'meta ads', 'vistaprint'])
  ) usual (category, stores), unnest(stores) store
  where starts_with(vendor_key || ' ', store || ' ')
$$;

create function suggest_expense_category(p_vendor text) returns table (category text, source text)
  language plpgsql stable set search_path = '' as $$
#variable_conflict use_column
declare
  business uuid := public.get_business_id();
  store text := private.vendor_key(p_vendor);
begin
  perform private.require(business = any (array(select private.staff_of())));
  return query
    select category, 'rule' from public.expense_rules where business_id = business and vendor_key = store;
  if not found then
    return query select usual, 'default' from private.usual_category(store) usual where usual is not null;
  end if;
end $$;
