-- What holds for every table of a business: rights, row rules, the business of a new row, links within the business.

create function app.fill_business() returns trigger
language plpgsql as $$
begin
  new.business_id := coalesce(new.business_id, app.business());
  return new;
end $$;

create function app.belongs(table_name text, key text, row_id uuid, business text) returns boolean
language plpgsql stable security definer set search_path = public, pg_temp as $$
declare
  found boolean;
begin
  execute format('select exists (select from public.%I where %I = $1 and business_id = $2)', table_name, key)
  into found using row_id, business;
  return found;
end $$;

-- Foreign keys look past row rules, so a client could hang a row on another business's job.
-- Arguments: column, table and key, again and again.
create function app.link_within_business() returns trigger
language plpgsql as $$
declare
  row_now constant jsonb := to_jsonb(new);
  row_before constant jsonb := case when tg_op = 'UPDATE' then to_jsonb(old) end;
  linked uuid;
begin
  if app.by_client() then
    for i in 0 .. tg_nargs - 1 by 3 loop
      linked := row_now ->> tg_argv[i];
      if linked is not null and row_now -> tg_argv[i] is distinct from row_before -> tg_argv[i]
        and not app.belongs(tg_argv[i + 1], tg_argv[i + 2], linked, new.business_id) then
        raise foreign_key_violation
          using message = 'Not found.', detail = format('%s names no row of this business.', tg_argv[i]);
      end if;
    end loop;
  end if;
  return new;
end $$;

do $$
declare
  tbl record;
  links text;
  link record;
  amount record;
  moment record;
begin
  for tbl in select c.oid, c.relname as name from pg_class c
    where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' and c.oid not in (table others)
  loop
    execute format('alter table public.%I enable row level security', tbl.name);
    if tbl.name <> 'business_settings' then
      execute format('create trigger a_business before insert on public.%I for each row
        when (new.business_id is null) execute function app.fill_business()', tbl.name);
    end if;

    select string_agg(format('%L, %L, %L', a.attname, target.relname, k.attname), ', ' order by a.attnum) into links
    from pg_constraint f
    join pg_attribute a on a.attrelid = f.conrelid and a.attnum = f.conkey[1]
    join pg_class target on target.oid = f.confrelid
    join pg_attribute k on k.attrelid = f.confrelid and k.attnum = f.confkey[1]
    where f.conrelid = tbl.oid and f.contype = 'f' and target.relname <> 'business_settings';
    if links is not null then
      execute format('create trigger d_links before insert or update on public.%I for each row
        execute function app.link_within_business(%s)', tbl.name, links);
    end if;

    -- Postgres takes "NaN" for a number; one such row would spoil every sum it is part of.
    for amount in
      select attname as name from pg_attribute
      where attrelid = tbl.oid and attnum > 0 and atttypid = 'numeric'::regtype
        and not exists (select from pg_constraint where conrelid = tbl.oid and conname = attname || '_is_number')
    loop
      execute format('alter table public.%I add constraint %I check (%I > ''-Infinity'' and %3$I < ''Infinity'')',
        tbl.name, amount.name || '_is_number', amount.name);
    end loop;

    -- It takes "infinity" for a day or a moment, too, which no calendar can show. Rows that stand are left alone.
    for moment in
      select attname as name from pg_attribute
      where attrelid = tbl.oid and attnum > 0 and atttypid in ('date'::regtype, 'timestamptz'::regtype)
        and not exists (select from pg_constraint where conrelid = tbl.oid and conname = attname || '_is_finite')
    loop
      execute format('alter table public.%I add constraint %I check (isfinite(%I)) not valid',
        tbl.name, moment.name || '_is_finite', moment.name);
    end loop;

    -- Deleting and embedding walk along foreign keys; every one has an index. The business is part of it, because row
    -- rules ask for it: else the database would look through all rows of a large business for each job.
    for link in
      select a.attname as name, b.attname as business
      from pg_constraint f
      join pg_attribute a on a.attrelid = f.conrelid and a.attnum = f.conkey[1]
      left join pg_attribute b on b.attrelid = f.conrelid and b.attname = 'business_id' and b.attnum <> a.attnum
      where f.conrelid = tbl.oid and f.contype = 'f'
        and not exists (select from pg_index i
          where i.indrelid = f.conrelid and i.indkey[0] = f.conkey[1] and i.indpred is null
            and (i.indisunique or b.attnum is null or i.indkey[1] = b.attnum))
    loop
      execute format('create index on public.%I (%s)', tbl.name, concat_ws(', ', quote_ident(link.name), link.business));
    end loop;
  end loop;
end $$;

-- Triggers give these to a new row. The generator of the row types reads the comment and lets callers leave them out.
comment on column public.jobs.job_number is 'Given by the database';
comment on column public.invoices.invoice_number is 'Given by the database';
comment on column public.proposals.proposal_number is 'Given by the database';
comment on column public.gift_cards.code is 'Given by the database';
comment on column public.gift_cards.balance is 'Given by the database';
