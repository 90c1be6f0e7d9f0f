// The tables and functions of supabase/migrations, for `createClient<Database>`. After a change there, run
//   npx vitest run local/schemaTypes.test.ts -u

export type Json = string | number | boolean | null | Json[] | { [key: string]: Json | undefined };

type Table<Row, Required extends keyof Row, Relationships> = {
  Row: Row;
  Insert: Pick<Row, Required> & Partial<Row>;
  Update: Partial<Row>;
  Relationships: Relationships;
};

export type Database = {
  public: {
    Tables: {
      app_events: Table<{ id: string; body: Json; created_at: string }, 'body', []>;
      business_members: Table<
        {
          id: string;
          business_id: string;
          user_id: string;
          role: string;
          display_name: string | null;
          team_label: string | null;
          color: string | null;
          clock_pin_hash: string | null;
          hourly_rate: number | null;
          is_active: boolean;
          can_autopay: boolean;
          can_see_pay: boolean | null;
          can_see_finances: boolean | null;
          created_at: string;
        },
        'business_id' | 'user_id' | 'role',
        [
          {
            foreignKeyName: 'business_members_business_id_fkey';
            columns: ['business_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ]
      >;
      clients: Table<
        {
          id: string;
          user_id: string;
          name: string;
          phone: string | null;
          email: string | null;
          cc_email: string | null;
          address_text: string | null;
          state: string | null;
          notes: string | null;
          invoice_name: string | null;
          invoice_email: string | null;
          invoice_comment: string | null;
          invoice_delivery: string | null;
          usual_payment_method: string | null;
          ndis_number: string | null;
          stripe_customer_id: string | null;
          lat: number | null;
          lng: number | null;
          phones: Json | null;
          autopay_limit: number | null;
          custom_tax_rate: number | null;
          preferred_day_of_week: number | null;
          service_frequency_days: number | null;
          route_order: number | null;
          use_whatsapp: boolean;
          unit_billing: boolean;
          gst_free: boolean;
          show_service_date: boolean;
          archived: boolean;
          reminders_enabled: boolean;
          pass_fees: boolean | null;
          created_at: string;
          updated_at: string;
        },
        'user_id' | 'name',
        [
          {
            foreignKeyName: 'clients_user_id_fkey';
            columns: ['user_id'];
            isOneToOne: false;
            referencedRelation: 'profiles';
            referencedColumns: ['id'];
          },
        ]
      >;
      profiles: Table<
        {
          id: string;
          created_at: string;
          updated_at: string;
          full_name: string | null;
          phone: string | null;
          email: string | null;
          language: string | null;
          push_token: string | null;
          sms_copy_to_clipboard: boolean;
          business_name: string | null;
          country: string | null;
          tzid: string | null;
          operator_mode: string | null;
          logo_url: string | null;
          home_address: string | null;
          home_lat: number | null;
          home_lng: number | null;
          default_start_time: string | null;
          optimize_direction: string | null;
          daily_goal: number | null;
          default_helper_id: string | null;
          onboarding_complete: boolean;
          auto_clustering_enabled: boolean;
          is_gst_registered: boolean;
          invoice_setup_complete: boolean;
          business_abn: string | null;
          secondary_tax_label: string | null;
          gst_accounting_basis: string;
          bas_cycle: string;
          custom_tax_rate: number | null;
          secondary_tax_rate: number | null;
          bank_name: string | null;
          bank_bsb: string | null;
          bank_account: string | null;
          pay_id: string | null;
          show_bank_on_invoices: boolean;
          card_payments_disabled: boolean;
          online_payments_disabled: boolean;
          payment_instructions: Json | null;
          default_pass_fees: boolean | null;
          default_autopay_limit: number | null;
          referral_fee_credits: number;
          stripe_account_id: string | null;
          stripe_platform: string | null;
          stripe_payout_interval: string | null;
          stripe_onboarded: boolean;
          stripe_requirements_due: Json;
          stripe_pending_balance_cents: number;
          stripe_status_synced_at: string | null;
          default_invoice_delivery: string | null;
          default_quote_terms: string | null;
          routing_key: string;
          default_quote_valid_days: number | null;
          quote_require_signature: boolean;
          message_templates: Json | null;
          expense_sender_emails: Json;
          reminder_enabled: boolean;
          push_enabled: boolean;
          notify_updates: boolean;
          notify_payment_reminders: boolean;
          notify_crew_alerts: boolean;
          briefing_enabled: boolean;
          reminder_cadence: string;
          briefing_time: string;
          reminder_schedule_days: Json | null;
          reminder_operator_notify_day: number;
        },
        'id',
        []
      >;
    };
    Views: { [_ in never]: never };
    Functions: {
      complete_quick_onboarding: {
        Args: {
          p_business_name: string | null;
          p_country: string | null;
          p_tzid: string | null;
          p_platform: string | null;
        };
        Returns: undefined;
      };
      get_business_id: {
        Args: Record<PropertyKey, never>;
        Returns: string | null;
      };
      get_member_role: {
        Args: Record<PropertyKey, never>;
        Returns: string | null;
      };
      get_team_directory: {
        Args: Record<PropertyKey, never>;
        Returns: {
          id: string;
          user_id: string;
          display_name: string;
          role: string;
          team_label: string;
          color: string;
          is_active: boolean;
          created_at: string;
        }[];
      };
    };
  };
};
