// The page size, chosen by name: the scan area and the limits of the scanner follow it
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "driver/tagdefs/member_tag.h"
#include "driver/tagdefs/page_size_store.h"
#include <memory>

class PageSizeC : public TextTag {
public:
    static constexpr const char *Maximum = "Scanner's Maximum", *Automatic = "Auto-detection";
    using TextTag::TextTag, TextTag::operator=;

    // The page that is set
    PageDimensions GetPageDimensions(); // turned by ScanOrientation
    PageDimensions GetOrientedSize();   // as the scanner sees it, turned by DataOrientation
    void SetPageDimensions(const PageDimensions& page, bool rotated); // the scanner's limits follow
    void ApplyRotation();                         // sets the dimensions again under today's rotation
    bool SelectRotation(bool rotated);            // the turned or the plain size of the sheet; false: no change
    Rational PageToPaper(const Rational& inches); // where the paper is not as large as the page that is set
    Rational PaperToPage(const Rational& inches);
    void SetInitialLimits(const Rational& maxWidth, const Rational& maxLength); // inches, of an unturned page

    // The sizes on offer, by their place in the list
    int GetCurrentIndex();                     // -1: the current text is not listed
    int FindPageSize(const std::string& name); // -1: none
    bool IsRotated(int index);
    bool IsCustom(int index);
    int GetUnits(int index);
    std::string GetVsName(const std::string& name); // its partner; empty: none
    bool IsReservedName(const std::string& name);
    int GetMaxCustomCount();

    // Changes of the list; they answer the registry's code
    int SavePageSize(const StoredPageSize& size);
    int DeletePageSize(const std::string& name);
    int DeleteAllPageSizes();
    int SetVsName(const std::string& name, const std::string& partner); // the list shows it after its next change
    std::string BuildRotatedName(const std::string& name);

    std::string GetChoiceAscii(int entry, unsigned mask = 0) override;

protected:
    Choice OwnChoice() override;
    void FollowStored() override;
    void WriteOwn(int index, const std::string& name) override;

private:
    using Sizes = std::vector<StoredPageSize>;
    struct Limits {
        int widthPixels, lengthPixels;
        Rational width, length;
    };

    PageSizeStore GetStore() const;
    std::shared_ptr<const Sizes> GetSizes();
    std::shared_ptr<const Sizes> ReadSizes();
    std::shared_ptr<const Sizes> Offer(const Sizes& sizes);
    Sizes SeedStore(); // answers the sizes of the model
    StoredPageSize At(int index);
    std::string GetDefaultName();
    Limits& GetInitialLimits();
    Rational GetPaperScale();
    void ApplyPageSize();

    std::mutex m_Lock;                     // the scan thread reads what the host sets
    std::shared_ptr<const Sizes> m_Sizes;  // read when they are first needed
    ChoiceTexts m_Texts;                   // of the same sizes
    PageDimensions m_Scanned;              // the page as the scanner sees it
    bool m_bOtherPaper = false;            // the paper in the scanner is not as large as the page
    std::optional<Limits> m_InitialLimits; // of the scanner, for an unturned page
};

class DefaultPageSizeC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    bool IsCustom(int index) const;
    std::string GetChoiceAscii(int entry, unsigned mask = 0) override;

protected:
    Choice OwnChoice() override;
    void WriteOwn(int index, const std::string& name) override;

private:
    std::vector<StoredPageSize> m_Sizes; // read once: sizes made later show up in the next driver
};
