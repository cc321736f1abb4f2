// Generated from backend/schema by `npm run rows`. Do not edit.

interface Relationship {
  foreignKeyName: string
  columns: string[]
  isOneToOne: boolean
  referencedRelation: string
  referencedColumns: string[]
}

/** `Needed` are the columns that a new row has to bring; the database fills the others. */
type Table<Columns, Needed extends keyof Columns, Links extends Relationship[]> = {
  Row: Columns
  Insert: Partial<Columns> & Pick<Columns, Needed>
  Update: Partial<Columns>
  Relationships: Links
}

type Tables = Database['public']['Tables']
type Views = Database['public']['Views']

/** A row as the back end answers it: `Row<'jobs'>`. */
export type Row<Name extends keyof (Tables & Views)> = (Tables & Views)[Name]['Row']
export type NewRow<Name extends keyof Tables> = Tables[Name]['Insert']
export type RowChange<Name extends keyof Tables> = Tables[Name]['Update']

export type Database = {
  public: {
    Tables: {
      activity_log: Table<
        {
          id: string
          business_id: string
          created_at: string
          actor_name: string | null
          actor_email: string | null
          entity: string
          action: string
          entity_id: string | null
          entity_ref: string | null
          message: string
        },
        'entity' | 'action' | 'message',
        []
      >
      bookings: Table<
        {
          id: string
          business_id: string
          created_at: string
          full_name: string
          phone: string | null
          email: string | null
          address: string | null
          location_type: string | null
          shop_id: string | null
          vehicle: string | null
          vehicle_type: string | null
          category: string | null
          package: string | null
          service_id: string | null
          service_regular_price: number | null
          service_date: string | null
          service_time: string | null
          subtotal: number
          addons_total: number
          total: number
          deposit: number
          addons: unknown
          answers: unknown
          receive_offers: boolean
          receive_reminders: boolean
          status: 'Pending' | 'Converted' | 'Dismissed'
          square_payment_id: string | null
          gift_card_redemption_id: string | null
          gift_card_amount: number | null
          discount_code: string | null
          job_id: string | null
          refund_key: string | null
        },
        'full_name',
        [
          { foreignKeyName: 'bookings_gift_card_redemption_id_fkey'; columns: ['gift_card_redemption_id']; isOneToOne: false; referencedRelation: 'gift_card_redemptions'; referencedColumns: ['id'] },
          { foreignKeyName: 'bookings_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'bookings_service_id_fkey'; columns: ['service_id']; isOneToOne: false; referencedRelation: 'business_services'; referencedColumns: ['id'] },
          { foreignKeyName: 'bookings_shop_id_fkey'; columns: ['shop_id']; isOneToOne: false; referencedRelation: 'shops'; referencedColumns: ['id'] },
        ]
      >
      business_addons: Table<
        {
          id: string
          business_id: string
          created_at: string
          name: string
          price: number | null
          price_varies: boolean
          description: string | null
          category: string | null
          category_ids: string[] | null
          duration_minutes: number | null
          is_active: boolean
          taxable: boolean
          sale_price: number | null
          sale_on: boolean
          sale_start: string | null
          sale_end: string | null
          sort_order: number
        },
        'name',
        []
      >
      business_services: Table<
        {
          id: string
          business_id: string
          created_at: string
          category: string
          category_id: string | null
          package: string | null
          vehicle_type: string | null
          pricing: string
          price: number | null
          duration_minutes: number | null
          description: string | null
          image_url: string | null
          is_active: boolean
          sort_order: number
          at_shop: boolean
          taxable: boolean
          included_items: unknown
          sale_price: number | null
          sale_on: boolean
          sale_start: string | null
          sale_end: string | null
        },
        'category',
        [
          { foreignKeyName: 'business_services_category_id_fkey'; columns: ['category_id']; isOneToOne: false; referencedRelation: 'service_categories'; referencedColumns: ['id'] },
        ]
      >
      business_settings: Table<
        {
          business_id: string
          created_at: string
          is_active: boolean
          status: 'pending' | 'approved' | 'suspended' | 'rejected'
          name: string
          email: string | null
          phone: string | null
          website: string | null
          address: string | null
          city: string | null
          state: string | null
          zip: string | null
          notification_email: string | null
          logo_url: string | null
          primary_color: string | null
          secondary_color: string | null
          accent_color: string | null
          background_color: string | null
          booking_url: string | null
          admin_url: string | null
          technician_url: string | null
          vehicle_types: unknown
          available_days: unknown
          available_time_slots: unknown
          booking_capacity: number
          booking_total_capacity: number | null
          booking_min_days_ahead: number
          deposit_percentage: number | null
          cancellation_hours: number
          late_fee: number
          cancellation_policy: string
          booking_settings_confirmed: boolean
          setup_complete: boolean
          travel_fee_default: number | null
          resend_from_name: string | null
          review_url: string | null
          link_domain: string | null
          email_toggles: unknown
          sms_toggles: unknown
          legal_prefs: unknown
          calendar_prefs: unknown
          locale_prefs: unknown
          job_prefs: unknown
          proposal_prefs: unknown
          pdf_prefs: unknown
          customer_prefs: unknown
          shop_prefs: unknown
          form_prefs: unknown
          role_prefs: unknown
          team_prefs: unknown
          tax_prefs: unknown
          fee_prefs: unknown
          referral_prefs: unknown
          past_due_prefs: unknown
          square_enabled: boolean
          square_app_id: string | null
          square_location_id: string | null
          square_environment: 'production' | 'sandbox'
          twilio_enabled: boolean
          twilio_phone: string | null
          email_mode: 'platform' | 'own_key'
          email_domain: string | null
          email_domain_status: 'not_started' | 'pending' | 'verified' | 'failed'
          email_domain_records: unknown
          resend_from_email: string | null
          stripe_enabled: boolean
          resend_enabled: boolean
          version: number
          former_vehicle_types: unknown
        },
        'business_id',
        []
      >
      changed_records: Table<
        {
          id: string
          business_id: string
          kind: string
          changed_at: string
        },
        'id' | 'business_id' | 'kind',
        []
      >
      customer_contacts: Table<
        {
          id: string
          business_id: string
          created_at: string
          customer_id: string
          name: string
          role: string | null
          phone: string | null
          email: string | null
          is_main: boolean
          no_texts: boolean
          sort: number
        },
        'customer_id' | 'name',
        [
          { foreignKeyName: 'customer_contacts_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
        ]
      >
      customer_credits: Table<
        {
          id: string
          business_id: string
          created_at: string
          customer_id: string
          amount: number
          reason: string
          job_id: string | null
          payment_id: string | null
        },
        'customer_id' | 'amount' | 'reason',
        [
          { foreignKeyName: 'customer_credits_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'customer_credits_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      customer_referrals: Table<
        {
          id: string
          business_id: string
          created_at: string
          referred_customer_id: string
          referrer_customer_id: string
          status: 'pending' | 'rewarded' | 'cancelled'
          job_id: string | null
          reward_job_id: string | null
        },
        'referred_customer_id' | 'referrer_customer_id',
        [
          { foreignKeyName: 'customer_referrals_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'customer_referrals_referred_customer_id_fkey'; columns: ['referred_customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'customer_referrals_referrer_customer_id_fkey'; columns: ['referrer_customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'customer_referrals_reward_job_id_fkey'; columns: ['reward_job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      customers: Table<
        {
          id: string
          business_id: string
          created_at: string
          full_name: string
          last_name: string | null
          business_name: string | null
          customer_type: string
          phone: string | null
          email: string | null
          address: string | null
          notes: string | null
          ein: string | null
          billing_address: string | null
          addresses: unknown
          phones: unknown
          emails: unknown
          stage: 'lead' | 'new' | 'contacted' | 'existing' | null
          receive_reminders: boolean | null
          receive_offers: boolean | null
          sms_marketing_opt_in: boolean
          payment_terms: 'due_on_receipt' | 'net_15' | 'net_30' | null
          fleet_discount_percent: number | null
          version: number
        },
        never,
        []
      >
      discount_code_uses: Table<
        {
          id: string
          business_id: string
          created_at: string
          code_id: string
          customer_id: string | null
          job_id: string | null
          released_at: string | null
        },
        'code_id',
        [
          { foreignKeyName: 'discount_code_uses_code_id_fkey'; columns: ['code_id']; isOneToOne: false; referencedRelation: 'discount_codes'; referencedColumns: ['id'] },
          { foreignKeyName: 'discount_code_uses_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'discount_code_uses_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      discount_codes: Table<
        {
          id: string
          business_id: string
          created_at: string
          code: string
          discount_id: string
          scope: 'group' | 'individual'
          customer_id: string | null
          max_uses: number | null
          max_uses_per_customer: number
          is_active: boolean
        },
        'code' | 'discount_id' | 'scope',
        [
          { foreignKeyName: 'discount_codes_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'discount_codes_discount_id_fkey'; columns: ['discount_id']; isOneToOne: false; referencedRelation: 'discounts'; referencedColumns: ['id'] },
        ]
      >
      discount_customers: Table<
        {
          id: string
          business_id: string
          created_at: string
          discount_id: string
          customer_id: string
        },
        'discount_id' | 'customer_id',
        [
          { foreignKeyName: 'discount_customers_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'discount_customers_discount_id_fkey'; columns: ['discount_id']; isOneToOne: false; referencedRelation: 'discounts'; referencedColumns: ['id'] },
        ]
      >
      discount_domains: Table<
        {
          id: string
          business_id: string
          created_at: string
          discount_id: string
          domain: string
        },
        'discount_id' | 'domain',
        [
          { foreignKeyName: 'discount_domains_discount_id_fkey'; columns: ['discount_id']; isOneToOne: false; referencedRelation: 'discounts'; referencedColumns: ['id'] },
        ]
      >
      discounts: Table<
        {
          id: string
          business_id: string
          created_at: string
          name: string
          note: string | null
          kind: 'percent' | 'fixed'
          value: number
          applies_to: 'all' | 'services'
          service_ids: string[]
          include_addons: boolean
          valid_from: string | null
          valid_until: string | null
          is_active: boolean
          is_code_only: boolean
        },
        'name' | 'kind' | 'value',
        []
      >
      drive_legs: Table<
        {
          id: string
          business_id: string
          created_at: string
          employee_id: string
          job_id: string | null
          kind: 'omw' | 'return'
          day: string
          sent_at: string
          minutes: number | null
          miles: number | null
          from_lat: number | null
          from_lng: number | null
          to_text: string | null
        },
        'employee_id' | 'kind' | 'day',
        [
          { foreignKeyName: 'drive_legs_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'drive_legs_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      employee_pay: Table<
        {
          employee_id: string
          business_id: string
          created_at: string
          hourly_rate: number | null
          commission_pct: number | null
          notes: string | null
        },
        'employee_id',
        [
          { foreignKeyName: 'employee_pay_employee_id_fkey'; columns: ['employee_id']; isOneToOne: true; referencedRelation: 'employees'; referencedColumns: ['id'] },
        ]
      >
      employees: Table<
        {
          id: string
          business_id: string
          created_at: string
          first_name: string
          last_name: string
          email: string
          phone: string | null
          notes: string | null
          photo_url: string | null
          preferred_payment_method: string | null
          role: string
          is_active: boolean
          to_invite: string | null
          left_at: string | null
        },
        'email' | 'role',
        []
      >
      events: Table<
        {
          id: string
          business_id: string
          created_at: string
          title: string
          event_type: string
          tags: string[]
          event_date: string
          end_date: string | null
          event_time: string | null
          end_time: string | null
          all_day: boolean
          notes: string | null
          employee_ids: string[]
          is_private: boolean
          blocks_booking: boolean
          block_place: string | null
          customer_id: string | null
          vehicle_id: string | null
          repeat_rule: unknown
          series_id: string | null
          created_by: string | null
        },
        'title' | 'event_type' | 'event_date',
        [
          { foreignKeyName: 'events_created_by_fkey'; columns: ['created_by']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'events_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'events_vehicle_id_fkey'; columns: ['vehicle_id']; isOneToOne: false; referencedRelation: 'vehicles'; referencedColumns: ['id'] },
        ]
      >
      gift_card_orders: Table<
        {
          id: string
          business_id: string
          created_at: string
          amount: number
          refunded_amount: number
          status: string
          recipient_name: string | null
          gift_card_id: string | null
          square_payment_id: string | null
        },
        'amount',
        [
          { foreignKeyName: 'gift_card_orders_gift_card_id_fkey'; columns: ['gift_card_id']; isOneToOne: false; referencedRelation: 'gift_cards'; referencedColumns: ['id'] },
        ]
      >
      gift_card_products: Table<
        {
          id: string
          business_id: string
          created_at: string
          category_id: string | null
          name: string
          description: string | null
          fixed_amounts: number[]
          allow_custom: boolean
          min_amount: number | null
          max_amount: number | null
          is_active: boolean
          sort_order: number
        },
        'name',
        [
          { foreignKeyName: 'gift_card_products_category_id_fkey'; columns: ['category_id']; isOneToOne: false; referencedRelation: 'service_categories'; referencedColumns: ['id'] },
        ]
      >
      gift_card_redemptions: Table<
        {
          id: string
          business_id: string
          created_at: string
          gift_card_id: string
          kind: 'redeem' | 'return' | 'adjust' | 'void'
          place: 'pay_page' | 'team' | 'booking' | 'admin'
          amount: number
          note: string | null
          by_name: string | null
          job_id: string | null
          invoice_id: string | null
          returned_redemption_id: string | null
        },
        'gift_card_id' | 'kind' | 'place' | 'amount',
        [
          { foreignKeyName: 'gift_card_redemptions_gift_card_id_fkey'; columns: ['gift_card_id']; isOneToOne: false; referencedRelation: 'gift_cards'; referencedColumns: ['id'] },
          { foreignKeyName: 'gift_card_redemptions_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
          { foreignKeyName: 'gift_card_redemptions_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'gift_card_redemptions_returned_redemption_id_fkey'; columns: ['returned_redemption_id']; isOneToOne: true; referencedRelation: 'gift_card_redemptions'; referencedColumns: ['id'] },
        ]
      >
      gift_cards: Table<
        {
          id: string
          business_id: string
          created_at: string
          customer_id: string | null
          name: string
          code: string
          public_token: string
          theme: string
          initial_amount: number
          balance: number
          expires_at: string | null
          voided_at: string | null
          void_reason: string | null
          source: 'internal' | 'online'
          recipient_name: string | null
          recipient_email: string | null
          purchaser_name: string | null
          purchaser_email: string | null
          message: string | null
          created_by: string | null
          sent_at: string | null
        },
        'name' | 'initial_amount',
        [
          { foreignKeyName: 'gift_cards_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
        ]
      >
      invoice_comments: Table<
        {
          id: string
          business_id: string
          created_at: string
          invoice_id: string
          author: string
          author_name: string | null
          body: string
          read_at: string | null
        },
        'invoice_id' | 'author' | 'body',
        [
          { foreignKeyName: 'invoice_comments_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
        ]
      >
      invoice_payments: Table<
        {
          id: string
          business_id: string
          created_at: string
          invoice_id: string
          square_payment_id: string | null
          amount: number
          status: string
          method: string | null
        },
        'invoice_id' | 'amount',
        [
          { foreignKeyName: 'invoice_payments_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
        ]
      >
      invoice_refunds: Table<
        {
          id: string
          business_id: string
          created_at: string
          payment_id: string
          amount: number
          status: 'completed' | 'pending' | 'failed'
          reason: string
          refund_id: string | null
        },
        'payment_id' | 'amount' | 'status' | 'reason',
        [
          { foreignKeyName: 'invoice_refunds_payment_id_fkey'; columns: ['payment_id']; isOneToOne: false; referencedRelation: 'invoice_payments'; referencedColumns: ['id'] },
        ]
      >
      invoice_reminders: Table<
        {
          id: string
          business_id: string
          created_at: string
          invoice_id: string
          n: number
          channel: 'email' | 'sms' | 'both'
          status: 'sent' | 'skipped' | 'failed' | 'claimed'
          detail: string | null
        },
        'invoice_id' | 'n' | 'channel' | 'status',
        [
          { foreignKeyName: 'invoice_reminders_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
        ]
      >
      invoices: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          customer_id: string | null
          service_id: string | null
          invoice_number: number
          status: string
          due_by: string | null
          sent_at: string | null
          paid_at: string | null
          signed_at: string | null
          link_opened_at: string | null
          link_open_count: number
          public_token: string | null
          original_service_name: string | null
          title: string | null
          comment: string | null
          original_amount: number | null
          final_amount: number | null
          amount_paid: number
          adjustments: unknown
          signature_png: string | null
          signature_source: string | null
        },
        'job_id',
        [
          { foreignKeyName: 'invoices_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'invoices_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'invoices_service_id_fkey'; columns: ['service_id']; isOneToOne: false; referencedRelation: 'business_services'; referencedColumns: ['id'] },
        ]
      >
      job_addons: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          name: string
          price: number | null
        },
        'job_id' | 'name',
        [
          { foreignKeyName: 'job_addons_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_alerts: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          resolved_at: string | null
        },
        'job_id',
        [
          { foreignKeyName: 'job_alerts_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_charges: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          kind: 'fee' | 'tax' | 'site'
          name: string
          mode: 'fixed' | 'percent'
          value: number
          amount: number
        },
        'job_id' | 'kind' | 'name' | 'mode' | 'value',
        [
          { foreignKeyName: 'job_charges_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_commissions: Table<
        {
          job_id: string
          employee_id: string
          business_id: string
          created_at: string
          commission_pct: number | null
        },
        'job_id' | 'employee_id' | 'business_id',
        [
          { foreignKeyName: 'job_commissions_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_commissions_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_discounts: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          source: 'auto' | 'code' | 'manual'
          name: string
          amount: number
          discount_id: string | null
          code_id: string | null
          created_by: string | null
          kind: 'percent' | 'fixed' | 'refund'
          value: number
          applies_to: string
          service_ids: string[]
          include_addons: boolean
          referral_id: string | null
          agreed: boolean
        },
        'job_id' | 'source' | 'name',
        [
          { foreignKeyName: 'job_discounts_code_id_fkey'; columns: ['code_id']; isOneToOne: false; referencedRelation: 'discount_codes'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_discounts_discount_id_fkey'; columns: ['discount_id']; isOneToOne: false; referencedRelation: 'discounts'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_discounts_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_discounts_referral_id_fkey'; columns: ['referral_id']; isOneToOne: false; referencedRelation: 'customer_referrals'; referencedColumns: ['id'] },
        ]
      >
      job_inspections: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          phase: 'before' | 'after'
          marks: unknown
          checklist: unknown
          photos: unknown
          customer_present: boolean
          signature_png: string | null
          signed_name: string | null
          completed_by: string | null
          completed_at: string | null
          saving: string
        },
        'job_id' | 'phase',
        [
          { foreignKeyName: 'job_inspections_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_item_commissions: Table<
        {
          job_item_id: string
          business_id: string
          created_at: string
          commission_pct: number
        },
        'job_item_id' | 'commission_pct',
        [
          { foreignKeyName: 'job_item_commissions_job_item_id_fkey'; columns: ['job_item_id']; isOneToOne: true; referencedRelation: 'job_items'; referencedColumns: ['id'] },
        ]
      >
      job_items: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          sort: number
          vehicle_id: string | null
          kind: 'service' | 'addon'
          service_id: string | null
          addon_id: string | null
          name: string
          qty: number
          unit_price: number
          list_price: number | null
          regular_price: number | null
          duration_minutes: number | null
          taxable: boolean
          vehicle: string | null
          priced_by: string | null
        },
        'job_id' | 'kind' | 'name',
        [
          { foreignKeyName: 'job_items_addon_id_fkey'; columns: ['addon_id']; isOneToOne: false; referencedRelation: 'business_addons'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_items_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_items_service_id_fkey'; columns: ['service_id']; isOneToOne: false; referencedRelation: 'business_services'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_items_vehicle_id_fkey'; columns: ['vehicle_id']; isOneToOne: false; referencedRelation: 'vehicles'; referencedColumns: ['id'] },
        ]
      >
      job_pay: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          employee_id: string
          hourly_rate: number | null
          tip_amount: number | null
          commission_pct: number | null
          sale_commission_pct: number | null
        },
        'job_id' | 'employee_id',
        [
          { foreignKeyName: 'job_pay_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_pay_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      job_vehicles: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          vehicle_id: string
          vehicle_type: string | null
          sort: number
        },
        'job_id' | 'vehicle_id',
        [
          { foreignKeyName: 'job_vehicles_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_vehicles_vehicle_id_fkey'; columns: ['vehicle_id']; isOneToOne: false; referencedRelation: 'vehicles'; referencedColumns: ['id'] },
        ]
      >
      job_work_sessions: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          employee_id: string
          started_at: string
          ended_at: string | null
          hourly_rate: number | null
          commission_pct: number | null
          source: string | null
          edited: boolean
          estimated: boolean | null
        },
        'job_id' | 'employee_id' | 'started_at',
        [
          { foreignKeyName: 'job_work_sessions_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'job_work_sessions_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      jobs: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_number: number
          customer_id: string | null
          contact_id: string | null
          notify_contact_ids: string[]
          title: string | null
          category: string | null
          package: string | null
          service_id: string | null
          status: string | null
          source: string | null
          notes: string | null
          service_date: string | null
          service_time: string | null
          start_time: string | null
          end_time: string | null
          planned_minutes: number | null
          location_type: string
          shop_id: string | null
          service_address: string | null
          lat: number | null
          lng: number | null
          geocoded_address: string | null
          dropoff_date: string | null
          dropoff_time: string | null
          dropped_off_at: string | null
          picked_up_at: string | null
          assigned_to: string | null
          assigned_employee_ids: string[]
          sold_by_ids: string[]
          tip_mode: string | null
          subtotal: number
          addons_total: number
          discount_total: number
          fees_total: number
          tax_total: number
          total: number
          price_override: number | null
          price_override_reason: string | null
          deposit: number
          balance_due: number
          payment_status: string
          vehicle: string | null
          inspection_token: string
          created_by: string | null
          version: number
          in_progress_since: string | null
          to_confirm: string | null
          title_agreed: boolean
        },
        never,
        [
          { foreignKeyName: 'jobs_assigned_to_fkey'; columns: ['assigned_to']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'jobs_contact_id_fkey'; columns: ['contact_id']; isOneToOne: false; referencedRelation: 'customer_contacts'; referencedColumns: ['id'] },
          { foreignKeyName: 'jobs_created_by_fkey'; columns: ['created_by']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'jobs_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'jobs_service_id_fkey'; columns: ['service_id']; isOneToOne: false; referencedRelation: 'business_services'; referencedColumns: ['id'] },
          { foreignKeyName: 'jobs_shop_id_fkey'; columns: ['shop_id']; isOneToOne: false; referencedRelation: 'shops'; referencedColumns: ['id'] },
        ]
      >
      pay_reports: Table<
        {
          id: string
          business_id: string
          created_at: string
          employee_id: string
          week_start: string
          data: unknown
          version: number
          reported_at: string
          reported_by: string
        },
        'employee_id' | 'week_start' | 'data' | 'reported_by',
        [
          { foreignKeyName: 'pay_reports_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
        ]
      >
      payment_events: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          invoice_id: string | null
          event_type: 'link_opened' | 'payment_started' | 'payment_failed' | 'payment_completed'
          occurred_at: string
          metadata: unknown
        },
        'job_id' | 'event_type',
        [
          { foreignKeyName: 'payment_events_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
          { foreignKeyName: 'payment_events_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
        ]
      >
      payments: Table<
        {
          id: string
          business_id: string
          created_at: string
          job_id: string
          amount: number
          payment_method: string
          payment_type: string | null
          payment_date: string | null
          reference_number: string | null
          notes: string | null
          booking_id: string | null
          redemption_id: string | null
          invoice_id: string | null
        },
        'job_id' | 'amount' | 'payment_method',
        [
          { foreignKeyName: 'payments_booking_id_fkey'; columns: ['booking_id']; isOneToOne: false; referencedRelation: 'bookings'; referencedColumns: ['id'] },
          { foreignKeyName: 'payments_invoice_id_fkey'; columns: ['invoice_id']; isOneToOne: false; referencedRelation: 'invoices'; referencedColumns: ['id'] },
          { foreignKeyName: 'payments_job_id_fkey'; columns: ['job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'payments_redemption_id_fkey'; columns: ['redemption_id']; isOneToOne: false; referencedRelation: 'gift_card_redemptions'; referencedColumns: ['id'] },
        ]
      >
      proposals: Table<
        {
          id: string
          business_id: string
          created_at: string
          proposal_number: string
          customer_id: string | null
          customer_name: string
          customer_phone: string | null
          customer_email: string | null
          vehicle: string | null
          vehicle_id: string | null
          title: string | null
          notes: string | null
          items: unknown
          valid_until: string | null
          service_description: string
          price: number
          status: string
          public_token: string | null
          sent_at: string | null
          accepted_at: string | null
          accepted_total: number | null
          deposit_amount: number | null
          signature_png: string | null
          selected_options: unknown
          declined_at: string | null
          decline_reason: string | null
          converted_to_job_id: string | null
          version: number
          location_type: 'field' | 'shop' | null
          shop_id: string | null
          service_address: string | null
          vehicle_type: string | null
          contact_id: string | null
          fleet_discount_percent: number
        },
        never,
        [
          { foreignKeyName: 'proposals_contact_id_fkey'; columns: ['contact_id']; isOneToOne: false; referencedRelation: 'customer_contacts'; referencedColumns: ['id'] },
          { foreignKeyName: 'proposals_converted_to_job_id_fkey'; columns: ['converted_to_job_id']; isOneToOne: false; referencedRelation: 'jobs'; referencedColumns: ['id'] },
          { foreignKeyName: 'proposals_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'proposals_shop_id_fkey'; columns: ['shop_id']; isOneToOne: false; referencedRelation: 'shops'; referencedColumns: ['id'] },
          { foreignKeyName: 'proposals_vehicle_id_fkey'; columns: ['vehicle_id']; isOneToOne: false; referencedRelation: 'vehicles'; referencedColumns: ['id'] },
        ]
      >
      service_categories: Table<
        {
          id: string
          business_id: string
          created_at: string
          name: string
          slug: string
          visibility: 'public' | 'private' | 'hidden'
          sort_order: number
        },
        'name' | 'slug',
        []
      >
      service_commissions: Table<
        {
          service_id: string
          business_id: string
          created_at: string
          commission_pct: number
        },
        'service_id' | 'commission_pct',
        [
          { foreignKeyName: 'service_commissions_service_id_fkey'; columns: ['service_id']; isOneToOne: true; referencedRelation: 'business_services'; referencedColumns: ['id'] },
        ]
      >
      shops: Table<
        {
          id: string
          business_id: string
          created_at: string
          name: string
          address: string
          phone: string | null
          capacity_per_slot: number
          is_main: boolean
          is_active: boolean
          lat: number | null
          lng: number | null
        },
        'name' | 'address',
        []
      >
      sms_blocks: Table<
        {
          business_id: string
          phone: string
          created_at: string
        },
        'phone',
        []
      >
      sms_campaigns: Table<
        {
          id: string
          business_id: string
          created_at: string
          category: 'informational' | 'promotional'
          body: string
          recipient_count: number
          sent_count: number
          status: 'sending' | 'done'
          phones: string[]
        },
        'category' | 'body',
        []
      >
      sms_messages: Table<
        {
          id: string
          business_id: string
          created_at: string
          customer_id: string | null
          phone: string
          direction: 'inbound' | 'outbound'
          body: string
          status: string
          action: string | null
          sent_by: string | null
          media: unknown
          provider_id: string | null
        },
        'phone' | 'direction' | 'status',
        [
          { foreignKeyName: 'sms_messages_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
          { foreignKeyName: 'sms_messages_sent_by_fkey'; columns: ['sent_by']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
        ]
      >
      sms_opt_outs: Table<
        {
          business_id: string
          phone: string
          created_at: string
          opted_out_at: string | null
        },
        'phone',
        []
      >
      sms_thread_flags: Table<
        {
          business_id: string
          thread_key: string
          created_at: string
          starred: boolean
        },
        'thread_key',
        []
      >
      team_messages: Table<
        {
          id: string
          business_id: string
          created_at: string
          sender_id: string
          recipient_id: string
          body: string
          media: unknown
          read_at: string | null
        },
        'sender_id' | 'recipient_id',
        [
          { foreignKeyName: 'team_messages_recipient_id_fkey'; columns: ['recipient_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
          { foreignKeyName: 'team_messages_sender_id_fkey'; columns: ['sender_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
        ]
      >
      time_breaks: Table<
        {
          id: string
          business_id: string
          created_at: string
          time_entry_id: string
          start_at: string
          end_at: string | null
        },
        'time_entry_id' | 'start_at',
        [
          { foreignKeyName: 'time_breaks_time_entry_id_fkey'; columns: ['time_entry_id']; isOneToOne: false; referencedRelation: 'time_entries'; referencedColumns: ['id'] },
        ]
      >
      time_entries: Table<
        {
          id: string
          business_id: string
          created_at: string
          employee_id: string
          clock_in: string
          clock_out: string | null
          auto_closed: boolean
          estimated: boolean
          approved_at: string | null
          source: string | null
          hourly_rate: number | null
          ended_with: 'access' | 'tracking' | null
        },
        'employee_id' | 'clock_in',
        [
          { foreignKeyName: 'time_entries_employee_id_fkey'; columns: ['employee_id']; isOneToOne: false; referencedRelation: 'employees'; referencedColumns: ['id'] },
        ]
      >
      time_entry_edits: Table<
        {
          id: string
          business_id: string
          created_at: string
          time_entry_id: string
          kind: string
          action: 'insert' | 'update' | 'delete'
          before: unknown
          after: unknown
          by_email: string | null
        },
        'time_entry_id' | 'kind' | 'action',
        []
      >
      vehicles: Table<
        {
          id: string
          business_id: string
          created_at: string
          customer_id: string
          is_default: boolean
          vehicle_class: string | null
          display_name: string | null
          year: string | null
          make: string | null
          model: string | null
          trim: string | null
          vin: string | null
          hin: string | null
          tail_number: string | null
          stored_at: string | null
          license_plate: string | null
          color: string | null
          notes: string | null
          vehicle_type: string | null
          extra_plates: string[]
          stock_numbers: string[]
          vin_decoded: unknown
        },
        'customer_id',
        [
          { foreignKeyName: 'vehicles_customer_id_fkey'; columns: ['customer_id']; isOneToOne: false; referencedRelation: 'customers'; referencedColumns: ['id'] },
        ]
      >
    }
    Views: {
      business_settings_public: { Row: Row<'business_settings'>; Relationships: [] }
    }
    Functions: {
      booking_deposit_record: { Args: { p_booking: string | null; p_job: string | null }; Returns: undefined }
      booking_link_job: { Args: { p_booking: string | null; p_job: string | null }; Returns: string }
      catalog_save: { Args: { p_changes: unknown }; Returns: undefined }
      changed_lately: { Args: { p_seconds: number | null }; Returns: unknown }
      changed_since: { Args: { p_since?: string | null; p_seconds?: number | null }; Returns: unknown }
      clock_toggle: { Args: { p_shift?: string | null; p_new?: string | null }; Returns: unknown }
      customer_auto_discounts: { Args: { p_customer: string | null }; Returns: { id: string | null; name: string | null; kind: string | null; value: number | null; applies_to: string | null; service_ids: string[] | null; include_addons: boolean | null }[] }
      customer_contacts_save: { Args: { p_customer: string | null; p_contacts: unknown; p_version?: number | null }; Returns: undefined }
      customer_credit_add: { Args: { p_customer: string | null; p_amount: number | null; p_reason: string | null; p_id?: string | null }; Returns: undefined }
      customer_credit_balance: { Args: { p_customer: string | null }; Returns: number }
      discount_new_code: { Args: { p_business: string | null }; Returns: string }
      drive_out_add: { Args: { p_id: string | null; p_job: string | null; p_at: string | null; p_minutes?: number | null; p_miles?: number | null; p_from_lat?: number | null; p_from_lng?: number | null }; Returns: undefined }
      drive_return_add: { Args: { p_job: string | null; p_miles: number | null; p_minutes: number | null; p_from_lat?: number | null; p_from_lng?: number | null; p_at?: string | null }; Returns: unknown }
      employee_add: { Args: { p_person: unknown; p_pay: unknown }; Returns: string }
      estimate_convert: { Args: { p_estimate: string | null; p_declined: boolean | null; p_job: unknown; p_customer: unknown }; Returns: boolean }
      event_delete: { Args: { p_id: string | null; p_scope: string | null }; Returns: undefined }
      event_save: { Args: { p_event: unknown; p_scope: string | null }; Returns: undefined }
      events_extend: { Args: never; Returns: number }
      get_business_prefs: { Args: never; Returns: unknown }
      gift_cards_of_job: { Args: { p_job: string | null }; Returns: { id: string | null; name: string | null; ending: string | null; initial_amount: number | null; balance: number | null; expires_at: string | null; voided_at: string | null }[] }
      inspection_add_photo: { Args: { p_job: string | null; p_phase: string | null; p_photo: string | null }; Returns: undefined }
      job_alerts_raise: { Args: never; Returns: undefined }
      job_apply_auto_discounts: { Args: { p_job: string | null }; Returns: undefined }
      job_assign: { Args: { p_job: string | null; p_people?: string[] | null; p_add?: string[] | null; p_remove?: string[] | null }; Returns: undefined }
      job_charge_add: { Args: { p_job: string | null; p_name: string | null; p_mode: string | null; p_value: number | null; p_id?: string | null }; Returns: undefined }
      job_charge_remove: { Args: { p_line: string | null; p_reason: string | null }; Returns: undefined }
      job_credit_apply: { Args: { p_job: string | null; p_amount: number | null; p_id?: string | null }; Returns: number }
      job_credit_unapply: { Args: { p_payment: string | null }; Returns: undefined }
      job_discard_new: { Args: { p_job: string | null }; Returns: undefined }
      job_discount_add_manual: { Args: { p_job: string | null; p_name: string | null; p_kind: string | null; p_value: number | null; p_id?: string | null }; Returns: undefined }
      job_discount_apply_code: { Args: { p_job: string | null; p_code: string | null; p_id?: string | null }; Returns: unknown }
      job_discount_remove: { Args: { p_line: string | null; p_reason: string | null }; Returns: undefined }
      job_fleet_discount_add: { Args: { p_job: string | null; p_id: string | null }; Returns: undefined }
      job_overpayment_to_credit: { Args: { p_job: string | null; p_id?: string | null }; Returns: number }
      job_referral_set: { Args: { p_job: string | null; p_referrer: string | null }; Returns: undefined }
      job_request_change: { Args: { p_job: string | null; p_wish: string | null; p_id: string | null }; Returns: undefined }
      job_save_items: { Args: { p_job: string | null; p_items: unknown; p_removed?: string[] | null }; Returns: undefined }
      job_shop_mark: { Args: { p_job: string | null; p_step: string | null; p_at?: string | null; p_clear?: boolean | null }; Returns: unknown }
      job_sold_by: { Args: { p_job: string | null; p_add: string[] | null; p_remove: string[] | null }; Returns: undefined }
      job_tax_set: { Args: { p_job: string | null; p_rate: number | null }; Returns: undefined }
      lunch_toggle: { Args: { p_on?: boolean | null }; Returns: unknown }
      my_businesses: { Args: never; Returns: { business_id: string | null; role: string | null; name: string | null; logo_url: string | null }[] }
      notes_add: { Args: { p_table: string | null; p_id: string | null; p_known: string[] | null; p_typed: string | null }; Returns: undefined }
      past_due_backlog_count: { Args: { p_first_after_days: number | null }; Returns: number }
      pay_link_base: { Args: never; Returns: string }
      pay_report_save: { Args: { p_employee: string | null; p_week_start: string | null; p_data: unknown; p_version?: number | null }; Returns: undefined }
      push_enabled: { Args: never; Returns: boolean }
      push_register: { Args: { p_platform: string | null; p_token: string | null; p_app: string | null }; Returns: undefined }
      push_set_enabled: { Args: { p_on: boolean | null }; Returns: undefined }
      push_unregister: { Args: { p_token: string | null }; Returns: undefined }
      set_active_business: { Args: { p_business: string | null }; Returns: undefined }
      set_past_due_prefs: { Args: { p: unknown; p_version?: number | null }; Returns: undefined }
      shift_approve: { Args: { p_entry: string | null; p_in?: string | null; p_out?: string | null }; Returns: undefined }
      shift_estimate_save: { Args: { p_employee: string | null; p_start: string | null; p_end: string | null; p_id?: string | null }; Returns: undefined }
      shop_set_main: { Args: { p_shop: string | null }; Returns: undefined }
      sms_mark_read: { Args: { p_thread: string | null }; Returns: undefined }
      sms_set_block: { Args: { p_phone: string | null; p_on: boolean | null }; Returns: undefined }
      sms_set_star: { Args: { p_thread: string | null; p_on: boolean | null }; Returns: undefined }
      sms_thread_list: { Args: { p_limit: number | null }; Returns: { thread_key: string | null; customer_id: string | null; phone: string | null; last_at: string | null; last_body: string | null; last_direction: string | null; last_action: string | null; unread: number | null; writer: string | null }[] }
      sms_unread_count: { Args: never; Returns: number }
      team_mark_read: { Args: { p_peer: string | null }; Returns: undefined }
      team_members: { Args: never; Returns: { id: string | null; name: string | null; role: string | null; active: boolean | null }[] }
      team_send: { Args: { p_to: string | null; p_body: string | null; p_media?: string | null; p_id?: string | null }; Returns: unknown }
      team_thread_list: { Args: { p_limit: number | null }; Returns: { thread_key: string | null; a: string | null; b: string | null; last_at: string | null; last_body: string | null; last_sender: string | null; unread: number | null; mine: boolean | null }[] }
      team_unread_count: { Args: never; Returns: number }
      time_entry_rates: { Args: { p_ids: string[] | null }; Returns: { id: string | null; hourly_rate: number | null }[] }
      vehicle_types_save: { Args: { p_types: string[] | null; p_prices: unknown; p_version?: number | null; p_renamed?: unknown }; Returns: undefined }
      vehicle_vin_owner: { Args: { p_vin: string | null; p_exclude?: string | null }; Returns: { customer_name: string | null; vehicle_label: string | null }[] }
      week_pay: { Args: { p_week_start: string | null }; Returns: { employee_id: string | null; hourly_rate: number | null; commission_pct: number | null }[] }
    }
  }
}
